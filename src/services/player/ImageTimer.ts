import { uptimeMs } from '../../lib/Stopwatch';
import { getLogger } from '../logging/getLogger';
import type { Media } from '../media/Media';
import { resolveImageDurationSeconds } from '../media/playability';
import type { Showing } from './Showing';

const log = getLogger('media-screen');

/** Since when an image has been on the screen, on the clock that can't be set. */
export interface ImageStart {
  mediaId: string;
  startedAt: number;
}

interface ImageTimerDecision {
  nextStart: ImageStart;
  isSameMedia: boolean;
  elapsedMs: number;
  remainingMs: number;
  shouldAdvanceImmediately: boolean;
}

/** An image that is still on the screen keeps the time that it has had, also when its duration changes. */
export function computeImageTimerDecision({
  prev,
  currentMediaId,
  durationMs,
  now,
}: {
  prev: ImageStart | null;
  currentMediaId: string;
  durationMs: number;
  now: number;
}): ImageTimerDecision {
  const isSameMedia = prev?.mediaId === currentMediaId;
  const startedAt = isSameMedia ? prev.startedAt : now;
  const elapsedMs = now - startedAt;
  return {
    nextStart: { mediaId: currentMediaId, startedAt },
    isSameMedia,
    elapsedMs,
    remainingMs: Math.max(durationMs - elapsedMs, 0),
    shouldAdvanceImmediately: isSameMedia && elapsedMs >= durationMs,
  };
}

/** Starts the showing of an image that people can see, and ends it when its time is up. */
export class ImageTimer {
  private timer: ReturnType<typeof setTimeout> | undefined;
  private started: ImageStart | null = null;
  /** The number of the showing that this start belongs to. */
  private shown: number | null = null;

  constructor(private readonly showing: Showing) {}

  /** Null while there is no image to be seen. */
  run(media: Media | null, isSingleImage: boolean): void {
    this.stop();
    if (!media || this.shown !== this.showing.number) this.started = null;
    this.shown = this.showing.number;
    if (!media) return;
    const durationMs = resolveImageDurationSeconds(media) * 1000;
    const decision = computeImageTimerDecision({
      prev: this.started,
      currentMediaId: media.id,
      durationMs,
      now: uptimeMs(),
    });
    this.started = decision.nextStart;
    log.debug('Image duration resolved', { id: media.id, durationMs, ...decision });
    this.showing.start();
    if (isSingleImage) this.repeat(media, durationMs);
    else if (decision.shouldAdvanceImmediately) {
      log.info('Duração reduzida abaixo do elapsed — avançando imediatamente', {
        id: media.id,
        elapsedMs: decision.elapsedMs,
        durationMs,
      });
      this.end();
    } else this.timer = setTimeout(() => this.end(), decision.remainingMs);
  }

  stop(): void {
    // Ends intervals as well.
    clearTimeout(this.timer);
    this.timer = undefined;
  }

  /** The only image of a playlist never ends: each round is a showing of its own. */
  private repeat({ id }: Media, durationMs: number): void {
    log.info('Single image mode - enabling continuous loop', { id, durationMs });
    this.timer = setInterval(() => {
      log.info('Single image cycle completed - restarting', { id });
      this.started = { mediaId: id, startedAt: uptimeMs() };
      this.showing.start({ forceRefresh: true });
    }, durationMs);
  }

  private end(): void {
    log.debug('Imagem completada', { id: this.started?.mediaId });
    this.started = null;
    this.showing.end();
  }
}
