import { errorText } from '../../lib/errorText';
import { inTime } from '../../lib/inTime';
import { uptimeMs } from '../../lib/Stopwatch';
import { getLogger } from '../logging/getLogger';

const log = getLogger('pending-reload');

const DEFAULT_MAX_WAIT_MS = 90_000;
/** A pairing code that is due for another one is good for little longer. */
const LONGEST_RESTART_MS = 20_000;

interface PendingReload {
  reason: string;
  executor: () => Promise<void>;
  requestedAt: number;
}

/** Keeps a reload that isn't urgent until the item on the screen has ended, or until it has waited long enough. */
export class PendingReloadCoordinator {
  private pending: PendingReload | null = null;
  private deadline: ReturnType<typeof setInterval> | undefined;
  private isFlushing = false;

  get hasPending(): boolean {
    return this.pending !== null;
  }

  get pendingReason(): string | null {
    return this.pending?.reason ?? null;
  }

  request(reason: string, executor: () => Promise<void>, maxWaitMs = DEFAULT_MAX_WAIT_MS): void {
    if (this.pending) {
      const { reason: existing } = this.pending;
      log.debug('Reload já pendente — novo pedido coalescido', { existing, incoming: reason });
      return;
    }
    this.pending = { reason, executor, requestedAt: uptimeMs() };
    log.info('Reload agendado p/ próxima fronteira de mídia', { reason, maxWaitMs });
    // Again and again: the request before it may still be running.
    this.deadline = setInterval(() => {
      log.warn('Teto de espera atingido — aplicando reload sem fronteira', { reason });
      void this.flush('deadline');
    }, maxWaitMs);
  }

  /** True when a request was waiting. `goOn` is called once, when the logic runs on afterwards or ends too slowly. */
  tryFlushAtBoundary(goOn: () => void = () => undefined): boolean {
    if (!this.pending) return false;
    void inTime(this.flush('media_boundary'), LONGEST_RESTART_MS, undefined).then(goOn);
    return true;
  }

  cancel(): void {
    if (this.pending) log.debug('Reload pendente cancelado', { reason: this.pending.reason });
    this.forget();
  }

  private forget(): void {
    clearInterval(this.deadline);
    this.pending = null;
  }

  private async flush(trigger: 'media_boundary' | 'deadline'): Promise<void> {
    const { pending } = this;
    if (this.isFlushing || !pending) return;
    this.isFlushing = true;
    // Before anything is waited for: the deadline must not find a request that a boundary has taken.
    this.forget();
    const { reason, executor, requestedAt } = pending;
    log.info('Executando reload pendente', { reason, trigger, waitedMs: uptimeMs() - requestedAt });
    try {
      await executor();
    } catch (error) {
      log.error('Executor de reload pendente falhou', { error: errorText(error), reason });
    } finally {
      this.isFlushing = false;
    }
  }
}

export const pendingReloadCoordinator = new PendingReloadCoordinator();
