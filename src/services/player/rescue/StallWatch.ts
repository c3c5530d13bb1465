import { guardedSync } from '../../../lib/guarded';
import type { VideoPlayer } from '../../../platform';
import { getLogger } from '../../logging/getLogger';
import type { Showing } from '../Showing';
import type { Patient, Rescue } from './FilmRescue';

const log = getLogger('media-slide-player');

const CHECK_MS = 2_000;
const STILL_CHECKS = 5;
const STILL_SEC = 0.05;
const END_SEC = 0.5;
/** What can't be shown gives way after so long: a list of nothing else must not spin. */
export const FAILED_MS = 1_000;

/** For films that can't be fetched again: one that fails or stands still makes way for the next item. */
export class StallWatch implements Rescue {
  private player: VideoPlayer | null = null;
  private timer: ReturnType<typeof setInterval> | undefined;
  private lastPosition = -1;
  private stillChecks = 0;

  constructor(
    private readonly showing: Showing,
    /** The film gets further, or has played to its end. */
    private readonly onProgress: () => void,
  ) {}

  takeOver({ player }: Patient): void {
    this.player = player;
    player.on('playing', ({ isPlaying }) => {
      if (!isPlaying) this.onPause(player);
    });
  }

  /** From now on, for the film on the screen. */
  watch(): void {
    this.stop();
    this.lastPosition = -1;
    this.stillChecks = 0;
    this.timer = setInterval(() => this.check(), CHECK_MS);
  }

  stop(): void {
    clearInterval(this.timer);
  }

  onPlayedOut(): void {
    this.onProgress();
  }

  onStill(): boolean {
    return false;
  }

  onMoved(): void {}

  onPlayerError(): void {
    this.makeWay();
  }

  onUnplayable(): void {
    this.makeWay();
  }

  onLoadFailed(): void {
    this.makeWay();
  }

  private makeWay(): void {
    this.stop();
    this.timer = setTimeout(() => this.showing.end(), FAILED_MS);
  }

  private check(): void {
    const position = guardedSync(
      log.debug,
      'Watchdog: player indisponível',
      () => this.player?.position ?? 0,
    );
    if (position === undefined) return;
    const { lastPosition } = this;
    this.lastPosition = position;
    if (Math.abs(position - lastPosition) >= STILL_SEC) {
      this.stillChecks = 0;
      if (position > 0) this.onProgress();
      return;
    }
    this.stillChecks += 1;
    if (this.stillChecks < STILL_CHECKS) return;
    this.stillChecks = 0;
    log.warn('Vídeo travado — avançando', {
      label: this.showing.media?.title,
      stalledSeconds: (STILL_CHECKS * CHECK_MS) / 1000,
    });
    this.showing.end();
  }

  /** Some players stop at the end of a film and never say so. */
  private onPause({ duration, position }: VideoPlayer): void {
    if (this.showing.media?.type !== 'video' || duration <= 0 || position < duration - END_SEC) return;
    const isStillShown = this.showing.follow();
    // Those that do say so come first: their film can be played again without being loaded.
    setTimeout(() => {
      if (isStillShown()) this.showing.end();
    });
  }
}
