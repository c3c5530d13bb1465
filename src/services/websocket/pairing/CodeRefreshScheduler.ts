import {
  PAIRING_CODE_REFRESH_DELAY_MS,
  PAIRING_CODE_REFRESH_RETRY_MS,
} from '../../../constants/timingConstants';
import { errorText } from '../../../lib/errorText';
import { getLogger } from '../../logging/getLogger';
import type { TimerManager } from '../TimerManager';

const log = getLogger('web-socket');

export interface CodeRefreshSchedulerHost {
  timerManager: TimerManager;
  isReconnecting(): boolean;
  isConnected(): boolean;
  isAuthenticated(): boolean;
  /** Asks for a new code, which starts the next cycle. */
  regenerate(): Promise<string>;
  notifyRegenerated(code: string): void;
}

/** Replaces the pairing code before it expires, for as long as the screen isn't paired. */
export class CodeRefreshScheduler {
  private cycle = 0;

  constructor(private readonly host: CodeRefreshSchedulerHost) {}

  start(): void {
    this.clear();
    this.host.timerManager.set('codeRefresh', () => this.refresh(), PAIRING_CODE_REFRESH_DELAY_MS, 'timeout');
    log.info('Code refresh timer started', {
      delaySeconds: PAIRING_CODE_REFRESH_DELAY_MS / 1000,
      dueAt: new Date(Date.now() + PAIRING_CODE_REFRESH_DELAY_MS).toISOString(),
    });
  }

  stop(): void {
    this.clear();
    log.info('Code refresh stopped - TV authenticated');
  }

  clear(): void {
    this.cycle += 1;
    this.host.timerManager.clear('codeRefresh');
    this.host.timerManager.clear('codeRefreshRetry');
  }

  isActive(): boolean {
    const { timerManager } = this.host;
    return timerManager.isActive('codeRefresh') || timerManager.isActive('codeRefreshRetry');
  }

  private async refresh(): Promise<void> {
    if (this.host.isReconnecting()) {
      // The connection that is being made asks for a code of its own.
      log.warn('Code refresh skipped: reconnecting in progress');
      return;
    }
    log.info('Code refresh timer triggered');
    if (!this.host.isConnected()) {
      log.warn('Not connected at refresh time; will try again in 30s');
      this.scheduleRetry();
    } else if (this.host.isAuthenticated()) {
      log.info('TV authenticated; skipping code regeneration');
      this.clear();
    } else {
      await this.regenerate();
    }
  }

  private async regenerate(): Promise<void> {
    const regenerating = this.host.regenerate();
    // Asking for a code ends the old cycle; whoever ends one after that wants no retry.
    const { cycle } = this;
    try {
      const code = await regenerating;
      log.info('Pairing code regenerated on refresh timer');
      this.host.notifyRegenerated(code);
    } catch (error) {
      log.error('Failed to regenerate pairing code on refresh timer', { error: errorText(error) });
      if (cycle === this.cycle) this.scheduleRetry();
    }
  }

  private scheduleRetry(): void {
    const retry = () => (this.host.isAuthenticated() ? undefined : this.refresh());
    this.host.timerManager.set('codeRefreshRetry', retry, PAIRING_CODE_REFRESH_RETRY_MS, 'timeout');
    log.info('Scheduled next refresh retry in 30s');
  }
}
