import { guardedSync } from '../../../lib/guarded';
import { Stopwatch } from '../../../lib/Stopwatch';
import { getLogger } from '../../logging/getLogger';

const log = getLogger('player-health');

const CHECK_MS = 5_000;
const STARTUP_LIMIT_MS = 5_000;
const INACTIVITY_LIMIT_MS = 8_000;
const BUFFERING_LIMIT_MS = 10_000;
const SETUP_LIMIT_MS = 45_000;
/** One slow sample is no stall. */
const STILL_SAMPLES = 2;
const STILL_SEC = 0.1;

const TEXTS = {
  'position-stall': 'Position stall detected — player not advancing',
  'setup-hang': 'Video load never completed',
  'startup-timeout': 'Video startup timeout — never started playing',
  'buffering-timeout': 'Buffering timeout — playback stalled too long',
  inactivity: 'Sem atividade do player',
};

type Trouble = keyof typeof TEXTS;

export interface HealthHost {
  /** In seconds. */
  getPlayerPosition(): number;
  /** Of the load that runs; null while none does. */
  loadingForMs(): number | null;
  onMoved(position: number): void;
  /** At every look, for as long as the film stands still. True when something is done about it now. */
  onStill(reason: Trouble, position: number): boolean;
}

/** Watches the player while a video is shown, since nobody else would notice that the picture stands still. */
export class PlayerHealthCheck {
  private timer: ReturnType<typeof setInterval> | undefined;
  private readonly sinceActivity = new Stopwatch();
  private readonly sinceLoad = new Stopwatch();
  private readonly sincePause = new Stopwatch();
  private hasStarted = false;
  private lastPos: number | null = null;
  private stallCount = 0;

  constructor(private readonly host: HealthHost) {}

  /** From now on, whatever was before. A video may have started already when it was left alone for a while. */
  watch({ hasStarted }: { hasStarted: boolean }): void {
    this.stop();
    this.reset();
    this.hasStarted = hasStarted;
    this.timer = setInterval(() => this.check(), CHECK_MS);
  }

  stop(): void {
    clearInterval(this.timer);
    this.timer = undefined;
  }

  reset(): void {
    this.sinceActivity.start();
    this.sinceLoad.reset();
    this.sincePause.reset();
    this.hasStarted = false;
    this.lastPos = null;
    this.stallCount = 0;
  }

  reportActivity(): void {
    this.sinceActivity.start();
    this.sincePause.reset();
  }

  /** It is expected to start now. */
  reportVideoLoaded(): void {
    this.sinceLoad.start();
    this.sinceActivity.start();
  }

  reportVideoStarted(): void {
    this.hasStarted = true;
    this.reportActivity();
  }

  /** A short loop stands at the same place at every look: its end was a movement. */
  reportVideoCompleted(): void {
    this.lastPos = null;
    this.reportActivity();
  }

  /** A player that complains is still there. */
  reportError(): void {
    this.reportActivity();
  }

  reportPlaybackPaused(): void {
    if (this.hasStarted && !this.sincePause.isRunning) this.sincePause.start();
  }

  private check(): void {
    const trouble = this.findTrouble();
    const position = this.readPosition() ?? 0;
    if (trouble && this.host.onStill(trouble, position)) log.warn(TEXTS[trouble], { position });
  }

  private findTrouble(): Trouble | null {
    const loadingForMs = this.host.loadingForMs();
    if (loadingForMs !== null) return loadingForMs > SETUP_LIMIT_MS ? 'setup-hang' : null;
    if (!this.hasStarted) return isOver(this.sinceLoad, STARTUP_LIMIT_MS) ? 'startup-timeout' : null;
    if (isOver(this.sincePause, BUFFERING_LIMIT_MS)) return 'buffering-timeout';
    if (!this.sincePause.isRunning && this.standsStill()) return 'position-stall';
    return isOver(this.sinceActivity, INACTIVITY_LIMIT_MS) ? 'inactivity' : null;
  }

  private standsStill(): boolean {
    const position = this.readPosition();
    if (position === undefined) return false;
    const { lastPos } = this;
    this.lastPos = position;
    if (lastPos !== null && Math.abs(position - lastPos) < STILL_SEC) {
      this.stallCount += 1;
      return this.stallCount >= STILL_SAMPLES;
    }
    this.stallCount = 0;
    this.sinceActivity.start();
    this.host.onMoved(position);
    return false;
  }

  private readPosition(): number | undefined {
    return guardedSync(log.debug, 'Posição do player ilegível', () => this.host.getPlayerPosition());
  }
}

const isOver = (stopwatch: Stopwatch, limitMs: number) =>
  stopwatch.isRunning && stopwatch.elapsedMs > limitMs;
