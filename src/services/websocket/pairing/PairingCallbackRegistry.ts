import { guardedSync } from '../../../lib/guarded';
import { uptimeMs } from '../../../lib/Stopwatch';
import { getLogger } from '../../logging/getLogger';

const log = getLogger('web-socket');

const MAX_AGE_MS = 60_000;
const MAX_PENDING = 10;

export interface PendingCodeRequest {
  attemptId: string;
  onCodeGenerated: (code: string) => void;
  onCodeError: (text: string) => void;
  /** In uptime. */
  createdAt: number;
}

/** The code requests that wait for a reply. Replies name no request, so the oldest one is always next. */
export class PairingCallbackRegistry {
  private readonly pending = new Map<string, PendingCodeRequest>();

  get size(): number {
    return this.pending.size;
  }

  /** Also fails what has waited too long. */
  add(
    attemptId: string,
    onCodeGenerated: (code: string) => void,
    onCodeError: (text: string) => void,
    createdAt = uptimeMs(),
  ): void {
    this.pending.set(attemptId, { attemptId, onCodeGenerated, onCodeError, createdAt });
    this.cleanup(createdAt);
  }

  get(attemptId: string): PendingCodeRequest | undefined {
    return this.pending.get(attemptId);
  }

  delete(attemptId: string): boolean {
    return this.pending.delete(attemptId);
  }

  oldest(): PendingCodeRequest | undefined {
    return this.byAge()[0];
  }

  cleanup(now = uptimeMs()): void {
    for (const request of this.byAge()) {
      if (now - request.createdAt > MAX_AGE_MS) this.fail(request, 'Timeout: callback expirado');
    }
    if (this.size <= MAX_PENDING) return;
    log.warn(`Muitos callbacks pendentes (${this.size}), removendo mais antigos`);
    for (const request of this.byAge().slice(0, this.size - MAX_PENDING)) {
      this.fail(request, 'Removido: muitos callbacks pendentes');
    }
  }

  clearAll(reason: string): void {
    if (this.size === 0) return;
    log.warn(`Limpando ${this.size} callback(s) pendente(s)`, { reason });
    for (const request of this.byAge()) this.fail(request, reason);
  }

  /** Forgets the requests; nobody is told. */
  clearSilently(): void {
    this.pending.clear();
  }

  private byAge(): PendingCodeRequest[] {
    return [...this.pending.values()].sort((a, b) => a.createdAt - b.createdAt);
  }

  private fail(request: PendingCodeRequest, reason: string): void {
    this.pending.delete(request.attemptId);
    guardedSync(log.debug, 'Erro ao notificar onCodeError em cleanup', () => request.onCodeError(reason));
  }
}
