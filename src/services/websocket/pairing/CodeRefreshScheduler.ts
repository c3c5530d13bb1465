import { PAIRING_CODE_REFRESH_DELAY_MS } from '../../../constants/timingConstants';
import { getLogger } from '../../logging/getLogger';
import type { TimerManager } from '../TimerManager';

const log = getLogger('web-socket');

/** Says when the next code is to be asked for: before the last one expires, and soon after a failure. */
export class CodeRefreshScheduler {
  constructor(
    private readonly timers: TimerManager,
    private readonly onDue: () => unknown,
  ) {}

  start(): void {
    this.clear();
    this.timers.set('codeRefresh', this.onDue, PAIRING_CODE_REFRESH_DELAY_MS, 'timeout');
    log.info('Code refresh timer started', {
      delaySeconds: PAIRING_CODE_REFRESH_DELAY_MS / 1000,
      dueAt: new Date(Date.now() + PAIRING_CODE_REFRESH_DELAY_MS).toISOString(),
    });
  }

  retryAfter(delayMs: number): void {
    this.clear();
    this.timers.set('codeRefreshRetry', this.onDue, delayMs, 'timeout');
    log.info('Scheduled next refresh retry', { delayMs });
  }

  stop(): void {
    this.clear();
    log.info('Code refresh stopped - TV authenticated');
  }

  clear(): void {
    this.timers.clear('codeRefresh');
    this.timers.clear('codeRefreshRetry');
  }

  isActive(): boolean {
    return this.timers.isActive('codeRefresh') || this.timers.isActive('codeRefreshRetry');
  }
}
