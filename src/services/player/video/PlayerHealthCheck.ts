import { guardedSync } from '../../../lib/guarded';
import { Stopwatch } from '../../../lib/Stopwatch';
import { getLogger } from '../../logging/getLogger';

const log = getLogger('player-health');

const CHECK_MS = 5_000;
const STARTUP_LIMIT_MS = 5_000;
const INACTIVITY_LIMIT_MS = 8_000;
const BUFFERING_LIMIT_MS = 10_000;
const SETUP_LIMIT_MS = 45_000;
/** For a repair to show its effect, before the next detection counts. */
const REPAIR_LIMIT_MS = 15_000;
const MOST_ATTEMPTS = 3;
/** One slow sample is no stall. */
const STILL_SAMPLES = 2;
const STILL_SEC = 0.1;

export interface HealthHost {
  /** In seconds. */
  position(): number;
  /** Of the load that runs; null while none does. */
  loadingForMs(): number | null;
  onPositionAdvance(): void;
  /** A repair is wanted. */
  onStuckDetected(): void;
  /** No repair has helped. */
  onRecoveryExhausted(): void;
  /** The player moves again by itself after it was given up. */
  onRecovered(): void;
  /** The video has been playing for a while. */
  onPlaysOn(): void;
}

/** Watches the player while a video is shown, since nobody else would notice that the picture stands still. */
export class PlayerHealthCheck {
  private timer: ReturnType<typeof setInterval> | undefined;
  private readonly sinceActivity = new Stopwatch();
  private readonly sinceLoad = new Stopwatch();
  private readonly sincePause = new Stopwatch();
  private readonly sinceEscalation = new Stopwatch();
  private hasStarted = false;
  private phase: 'healthy' | 'in_repair' | 'given_up' = 'healthy';
  private attempts = 0;
  private lastPosition: number | null = null;
  private stillSamples = 0;

  constructor(private readonly host: HealthHost) {}

  /** For one more video, or one more showing of it. */
  watch(): void {
    this.stop();
    this.reset();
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
    this.sinceEscalation.reset();
    this.hasStarted = false;
    this.phase = 'healthy';
    this.attempts = 0;
    this.lastPosition = null;
    this.stillSamples = 0;
  }

  reportActivity(): void {
    this.sinceActivity.start();
    this.sincePause.reset();
    if (this.phase !== 'given_up') return;
    this.phase = 'healthy';
    log.info('Player recuperado após travamento');
    this.host.onRecovered();
  }

  reportVideoLoaded(): void {
    this.sinceLoad.start();
    this.sinceActivity.start();
  }

  reportVideoStarted(): void {
    this.hasStarted = true;
    this.sinceLoad.reset();
    this.sincePause.reset();
    // A repair waits for a position that moves.
    if (this.phase !== 'in_repair') {
      this.attempts = 0;
      this.stillSamples = 0;
    }
    this.reportActivity();
  }

  /** A short loop stands at the same place at every look: its end was a movement. */
  reportVideoCompleted(): void {
    this.lastPosition = null;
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
    const inactiveMs = this.sinceActivity.elapsedMs;
    if (this.hasStarted && !this.sincePause.isRunning && this.standsStill()) {
      log.warn('Position stall detected — player not advancing');
      this.escalate('position-stall');
    } else if ((this.host.loadingForMs() ?? 0) > SETUP_LIMIT_MS) {
      log.error('Video load never completed', { loadingForMs: this.host.loadingForMs() });
      this.escalate('setup-hang');
    } else if (!this.hasStarted && isOver(this.sinceLoad, STARTUP_LIMIT_MS)) {
      log.warn('Video startup timeout — never started playing');
      this.sinceLoad.reset();
      this.escalate('startup-timeout');
    } else if (isOver(this.sincePause, BUFFERING_LIMIT_MS)) {
      log.warn('Buffering timeout — playback stalled too long');
      this.sincePause.reset();
      this.escalate('buffering-timeout');
    } else if (this.hasStarted && inactiveMs > INACTIVITY_LIMIT_MS) {
      this.escalate('inactivity');
    }
  }

  private standsStill(): boolean {
    const position = guardedSync(log.debug, 'Posição do player ilegível', () => this.host.position());
    if (position === undefined) return false;
    const { lastPosition } = this;
    this.lastPosition = position;
    if (lastPosition !== null && Math.abs(position - lastPosition) < STILL_SEC) {
      this.stillSamples += 1;
      if (this.stillSamples < STILL_SAMPLES) return false;
      this.stillSamples = 0;
      return true;
    }
    this.stillSamples = 0;
    this.sinceActivity.start();
    this.host.onPositionAdvance();
    if (this.phase === 'in_repair') {
      log.info('Recovery confirmed via position advance');
      this.phase = 'healthy';
      this.attempts = 0;
    }
    // The first look says nothing yet; after the second, the video has played on.
    if (lastPosition !== null) this.host.onPlaysOn();
    return false;
  }

  private escalate(reason: string): void {
    if (this.phase === 'given_up') return;
    if (this.phase === 'in_repair') {
      const elapsedMs = this.sinceEscalation.elapsedMs;
      if (elapsedMs <= REPAIR_LIMIT_MS) return;
      log.warn(`Recovery hang detected (${elapsedMs}ms > ${REPAIR_LIMIT_MS}ms) — forcing re-escalation`);
    }
    this.sinceEscalation.start();
    this.attempts += 1;
    if (this.attempts >= MOST_ATTEMPTS) {
      log.error(`Recovery attempts exhausted (${reason}) — forcing skip`);
      this.attempts = 0;
      this.phase = 'given_up';
      this.host.onRecoveryExhausted();
      return;
    }
    log.warn(`Stuck detected (${reason}) — recovery attempt ${this.attempts}/${MOST_ATTEMPTS}`);
    this.phase = 'in_repair';
    this.host.onStuckDetected();
  }
}

const isOver = (stopwatch: Stopwatch, limitMs: number) =>
  stopwatch.isRunning && stopwatch.elapsedMs > limitMs;
