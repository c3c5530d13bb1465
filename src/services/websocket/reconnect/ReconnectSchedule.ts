import { getLogger } from '../../logging/getLogger';
import type { TimerManager } from '../TimerManager';
import { computeReconnectDelay, computeReconnectGuardTimeout } from './reconnectPolicy';

const log = getLogger('web-socket');

const MAX_JITTER_MS = 500;

/** Remembers how the last attempts went, and by that arms the next one. */
export class ReconnectSchedule {
  /** Counted since a connection last held. */
  attempts = 0;
  shortlivedStreak = 0;
  /** Asked for by the server; holds for one scheduling. */
  serverMandatedBackoffMs = 0;

  constructor(
    private readonly timers: TimerManager,
    private readonly connect: () => void,
  ) {}

  get isArmed(): boolean {
    return this.timers.isActive('reconnect');
  }

  /** Takes the place of an attempt that is already due. */
  arm(closeCode: number, previousConnId: string | null): void {
    const { delayMs, nextAttempt, appliedFloor } = computeReconnectDelay({
      reconnectAttempts: this.attempts,
      closeCode,
      serverMandatedBackoffMs: this.serverMandatedBackoffMs,
      shortlivedCloseStreak: this.shortlivedStreak,
      jitter: Math.floor(Math.random() * MAX_JITTER_MS),
    });
    this.serverMandatedBackoffMs = 0;
    this.attempts = nextAttempt;
    if (appliedFloor !== 'base') {
      const streak = this.shortlivedStreak;
      log.info('scheduleReconnect.floor_applied', { floor: appliedFloor, delayMs, closeCode, streak });
    }
    log.info('Agendando auto-reconexão via TimerManager', {
      attempt: nextAttempt,
      delayMs,
      closeCode,
      previousConnId,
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

  /** Sets a limit to the attempt that begins, since a socket may neither open nor fail. */
  boundAttempt(giveUp: (limitMs: number) => void): void {
    const limitMs = computeReconnectGuardTimeout(this.attempts);
    this.timers.set('reconnectingGuard', () => giveUp(limitMs), limitMs, 'timeout');
  }
}
