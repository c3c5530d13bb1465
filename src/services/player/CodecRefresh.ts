import { Stopwatch } from '../../lib/Stopwatch';
import { getLogger } from '../logging/getLogger';

const log = getLogger('media-screen');

const VIDEO_ENDS = 150;
const MIN_AGE_MS = 14_400_000;
const SINGLE_VIDEO_AGE_MS = 21_600_000;
const REMOUNT_DELAY_MS = 500;
const DEBOUNCE_MS = 2_000;
const FIRST_PICTURE_LIMIT_MS = 5_000;

interface CodecRefreshHost {
  /** Takes the video player down, or brings a new one up. */
  setMounted(isMounted: boolean): void;
  /** One that holds keeps the player as it is: something else has the device. */
  guards(): Readonly<Record<string, boolean>>;
  /** What the repairs have come to, for the log. */
  recoveries(): Readonly<Record<string, number>>;
}

/** Replaces the video player now and then, since hardware decoders wear out, and when nothing else helps. */
export class CodecRefresh {
  private videoEnds = 0;
  private readonly sinceRefresh = new Stopwatch();
  private readonly sinceRemount = new Stopwatch();
  private phase: 'idle' | 'taken_down' | 'starting' = 'idle';
  private timer: ReturnType<typeof setTimeout> | undefined;
  private singleVideo: ReturnType<typeof setInterval> | undefined;

  constructor(private readonly host: CodecRefreshHost) {
    this.sinceRefresh.start();
  }

  countVideoEnd(): void {
    this.videoEnds += 1;
  }

  /** An image gives the decoder a rest. */
  countImage(): void {
    this.videoEnds = 0;
  }

  /** Between two items, after many videos in a row. False when there is none now. */
  refreshWhenDue(onMounted: () => void): boolean {
    if (this.videoEnds < VIDEO_ENDS || this.sinceRefresh.isWithin(MIN_AGE_MS)) return false;
    log.info('[CODEC-REFRESH] Proactive threshold reached at media boundary', {
      videoTransitions: this.videoEnds,
      hours: (this.sinceRefresh.elapsedMs / 3_600_000).toFixed(1),
    });
    return this.refreshVideoCodec('proactive', onMounted);
  }

  /** False when there can't be one now. */
  refreshVideoCodec(source: 'proactive' | 'recovery', onMounted?: () => void): boolean {
    if (this.sinceRemount.isWithin(DEBOUNCE_MS)) {
      log.warn('[CODEC-REFRESH] Debounced — too soon after last remount', {
        source,
        elapsedMs: this.sinceRemount.elapsedMs,
      });
      return false;
    }
    if (this.phase !== 'idle') {
      log.warn('[CODEC-REFRESH] Already in progress — coalesced');
      return false;
    }
    const guards = this.host.guards();
    if (Object.values(guards).includes(true)) {
      log.warn('[CODEC-REFRESH] Blocked by guard', { source, ...guards });
      return false;
    }
    log.info('[CODEC-REFRESH] Starting codec refresh', {
      source,
      videoTransitions: this.videoEnds,
      timeSinceLastRefresh: this.sinceRefresh.elapsedMs,
      ...this.host.recoveries(),
    });
    this.phase = 'taken_down';
    this.sinceRemount.start();
    this.host.setMounted(false);
    this.timer = setTimeout(() => {
      this.phase = 'starting';
      this.videoEnds = 0;
      this.sinceRefresh.start();
      this.timer = setTimeout(() => {
        log.warn('[CODEC-REFRESH] Fallback clear — player never reported playing');
        this.phase = 'idle';
      }, FIRST_PICTURE_LIMIT_MS);
      this.watchSingleVideo(this.singleVideo !== undefined);
      this.host.setMounted(true);
      log.info('[CODEC-REFRESH] Refresh complete — new player mounting');
      onMounted?.();
    }, REMOUNT_DELAY_MS);
    return true;
  }

  /** The new player works. */
  onPicture(): void {
    if (this.phase !== 'starting') return;
    clearTimeout(this.timer);
    this.phase = 'idle';
    log.info('[CODEC-REFRESH] isRefreshingRef cleared via player signal');
  }

  /** A video that plays alone never ends, so nothing else would renew its decoder. */
  watchSingleVideo(isSingleVideo: boolean): void {
    clearInterval(this.singleVideo);
    this.singleVideo = undefined;
    if (!isSingleVideo) return;
    this.singleVideo = setInterval(() => {
      log.info('[CODEC-REFRESH] Single video 6h timer — triggering proactive refresh');
      this.refreshVideoCodec('proactive');
    }, SINGLE_VIDEO_AGE_MS);
  }

  dispose(): void {
    clearTimeout(this.timer);
    clearInterval(this.singleVideo);
  }
}
