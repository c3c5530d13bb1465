import { Stopwatch } from '../../../lib/Stopwatch';
import { getLogger } from '../../logging/getLogger';
import type { Connection } from '../connection';
import type { TimerManager } from '../TimerManager';
import { classifyCloseLifetime, computeReconnectDelay } from './reconnectPolicy';

const log = getLogger('web-socket');

const BRIEF_MS = 60_000;

/** Remembers how the last connections ended, and by that arms the next attempt. */
export class ReconnectSchedule {
  private readonly sinceOpened = new Stopwatch();
  private shortlivedStreak = 0;
  private isOpen = false;
  /** Connections in a row that lived under a minute: a server in trouble lets everybody in, and loses them. */
  private briefStreak = 0;
  private serverMandatedBackoffMs = 0;

  constructor(
    private readonly timers: TimerManager,
    private readonly connect: () => void,
  ) {}

  get isArmed(): boolean {
    return this.timers.isActive('reconnect');
  }

  markOpened(): void {
    this.sinceOpened.start();
    this.isOpen = true;
  }

  markLost(code: number, reason: string): { lifetimeMs: number; streak: number } {
    const lifetimeMs = this.sinceOpened.elapsedMs;
    const streakBefore = this.shortlivedStreak;
    const { kind, nextStreak: streak } = classifyCloseLifetime(lifetimeMs, streakBefore);
    if (kind === 'shortlived') {
      log.warn('websocket.shortlived_close_detected', { lifetimeMs, streak, code, reason });
    } else if (kind === 'normal' && streakBefore > 0) {
      log.info('websocket.shortlived_streak_reset');
    }
    this.shortlivedStreak = streak;
    if (this.isOpen) this.briefStreak = lifetimeMs < BRIEF_MS ? this.briefStreak + 1 : 0;
    this.isOpen = false;
    return { lifetimeMs, streak };
  }

  /** The server's wish; holds for one scheduling. */
  demandPause(ms: number): void {
    this.serverMandatedBackoffMs = ms;
  }

  /** Takes the place of an attempt that is already due. */
  arm(closeCode: number, { attempts, id }: Connection): void {
    const { delayMs: leastMs, appliedFloor } = computeReconnectDelay({
      // The first that is lost may be an accident.
      reconnectAttempts: Math.max(attempts, this.briefStreak - 1),
      closeCode,
      serverMandatedBackoffMs: this.serverMandatedBackoffMs,
      shortlivedCloseStreak: this.shortlivedStreak,
      jitter: 0,
    });
    // After an outage thousands of screens wait for the same server: the longer the wait, the wider they spread.
    const delayMs = Math.round(leastMs * (1 + Math.random()));
    this.serverMandatedBackoffMs = 0;
    if (appliedFloor !== 'base') {
      const streak = this.shortlivedStreak;
      log.info('scheduleReconnect.floor_applied', { floor: appliedFloor, delayMs, closeCode, streak });
    }
    log.info('Agendando auto-reconexão via TimerManager', {
      attempt: attempts + 1,
      delayMs,
      closeCode,
      previousConnId: id,
    });
    const attempt = () => {
      log.info('Executando tentativa de auto-reconexão');
      this.connect();
    };
    this.timers.set('reconnect', attempt, delayMs, 'timeout');
  }

  cancel(): boolean {
    return this.timers.clear('reconnect');
  }
}
