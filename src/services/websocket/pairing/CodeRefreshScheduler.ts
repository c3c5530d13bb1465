import {
  PAIRING_CODE_REFRESH_DELAY_MS,
  PAIRING_CODE_REFRESH_RETRY_MS,
} from '../../../constants/timingConstants';
import { errorText } from '../../../lib/errorText';
import { getLogger } from '../../logging/getLogger';
import type { Screen } from '../../screen';
import type { SocketLink } from '../socketTypes';
import type { TimerManager } from '../TimerManager';

const log = getLogger('web-socket');

interface Renewal {
  /** Whether the old code has paired the screen, and the message about it got lost. */
  lookForPairing: () => Promise<unknown>;
  /** Asks for a new code, which starts the next cycle. */
  regenerate: () => Promise<string>;
  onCodeRegenerated: (code: string) => void;
}

/** Replaces the pairing code before it expires, for as long as the screen isn't paired. */
export class CodeRefreshScheduler {
  private cycle = 0;

  constructor(
    private readonly link: SocketLink,
    private readonly screen: Pick<Screen, 'isAuthenticated'>,
    private readonly timers: TimerManager,
    private readonly renewal: Renewal,
  ) {}

  start(): void {
    this.clear();
    this.timers.set('codeRefresh', () => this.refresh(), PAIRING_CODE_REFRESH_DELAY_MS, 'timeout');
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
    this.timers.clear('codeRefresh');
    this.timers.clear('codeRefreshRetry');
  }

  isActive(): boolean {
    return this.timers.isActive('codeRefresh') || this.timers.isActive('codeRefreshRetry');
  }

  private async refresh(): Promise<void> {
    const { phase } = this.link.connection;
    if (phase === 'connecting' || phase === 'open') {
      // The connection that is being made asks for a code of its own.
      log.warn('Code refresh skipped: reconnecting in progress');
      return;
    }
    log.info('Code refresh timer triggered');
    if (!this.link.isConnectedWs()) {
      log.warn('Not connected at refresh time; will try again in 30s');
      this.scheduleRetry();
    } else if (this.screen.isAuthenticated) {
      log.info('TV authenticated; skipping code regeneration');
      this.clear();
    } else {
      await this.regenerate();
    }
  }

  private async regenerate(): Promise<void> {
    const before = this.cycle;
    await this.renewal.lookForPairing();
    // Meanwhile somebody else may have begun or ended a cycle.
    if (before !== this.cycle || this.screen.isAuthenticated) return;
    const regenerating = this.renewal.regenerate();
    // Asking for a code ends the old cycle; whoever ends one after that wants no retry.
    const { cycle } = this;
    try {
      const code = await regenerating;
      log.info('Pairing code regenerated on refresh timer');
      this.renewal.onCodeRegenerated(code);
    } catch (error) {
      log.error('Failed to regenerate pairing code on refresh timer', { error: errorText(error) });
      if (cycle === this.cycle) this.scheduleRetry();
    }
  }

  private scheduleRetry(): void {
    const retry = () => (this.screen.isAuthenticated ? undefined : this.refresh());
    this.timers.set('codeRefreshRetry', retry, PAIRING_CODE_REFRESH_RETRY_MS, 'timeout');
    log.info('Scheduled next refresh retry in 30s');
  }
}
