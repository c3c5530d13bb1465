import { EVENT } from '../../constants/events';
import { guarded, guardedSync } from '../../lib/guarded';
import { asRecord } from '../../lib/records';
import { getLogger } from '../logging/getLogger';
import { type PairingPolling, pairingPolling } from '../pairing/PairingPolling';
import type { Screen } from '../screen';
import { normalizeMessageType } from './frames/incomingFrame';
import { CodeRefreshScheduler } from './pairing/CodeRefreshScheduler';
import { readCodeReply } from './pairing/codeReply';
import { CodeRequests } from './pairing/CodeRequests';
import { type PairingCodeState, PairingCodeStore } from './pairing/PairingCodeStore';
import { SharedWait } from './pairing/SharedWait';
import type { SocketEnvelope, SocketLink } from './socketTypes';
import type { TimerManager } from './TimerManager';

export type { PairingCodeState };

const log = getLogger('web-socket');

const CONNECTION_CHECK_MS = 500;
const CONNECTION_LIMIT_MS = 9500;

/** Holds the pairing code that an unpaired screen shows, and keeps it fresh. */
export class PairingCodeManager {
  private readonly store = new PairingCodeStore();
  private readonly refresh: CodeRefreshScheduler;
  private readonly requests: CodeRequests;
  private readonly connection: SharedWait<true>;
  /** A code has been asked for since the last disconnect. */
  private autoGenerationAttempted = false;

  constructor(
    private readonly link: SocketLink,
    private readonly screen: Pick<Screen, 'tvId' | 'isAuthenticated'>,
    timers: TimerManager,
    /** Told of a code that nobody asked for: it replaces one that was about to expire. */
    onCodeRegenerated: (code: string) => void,
    polling: Pick<PairingPolling, 'ask'> = pairingPolling,
  ) {
    this.refresh = new CodeRefreshScheduler(link, screen, timers, {
      lookForPairing: () => polling.ask(),
      regenerate: () => this.forceNewPairingCodeGeneration(),
      onCodeRegenerated,
    });
    this.requests = new CodeRequests(link, screen, timers, this.store, () => this.refresh.start());
    this.connection = new SharedWait(timers, 'waitForConnection', CONNECTION_CHECK_MS);
  }

  get pendingCallbacksCount(): number {
    return this.requests.pendingCount;
  }

  /** The current code, the one that is on its way, or a new one. */
  async ensurePairingCodeGeneration(): Promise<string> {
    this.autoGenerationAttempted = true;
    if (this.screen.isAuthenticated) throw new Error('TV já autenticada');

    const { code, usedForAuth } = this.store;
    if (code && !usedForAuth && !this.store.isExpired()) {
      if (!this.refresh.isActive()) {
        log.info('Reiniciando timer de refresh para código existente');
        this.refresh.start();
      }
      return code;
    }
    if (usedForAuth) {
      log.info('Código anterior foi usado para autenticação, gerando novo código');
      this.invalidatePairingCode();
    }
    if (this.store.isGenerating && !this.link.isConnectedWs()) {
      log.warn('Marcado como gerando porém desconectado; resetando estado e reiniciando');
      this.store.clearGenerating();
    }
    if (!this.link.isConnectedWs()) await this.waitForConnection();
    return this.store.isGenerating ? this.requests.whenGenerated() : this.requests.start();
  }

  async forceNewPairingCodeGeneration(): Promise<string> {
    if (this.screen.isAuthenticated) throw new Error('TV já autenticada');
    log.info('Forçando nova geração de código - limpando estado anterior');
    this.invalidatePairingCode();
    this.requests.cancelRetry();
    return this.ensurePairingCodeGeneration();
  }

  autoGenerate(): void {
    if (this.screen.isAuthenticated) {
      log.debug('TV já autenticada - geração automática de código dispensada');
      return;
    }
    if (!this.link.isConnectedWs() || this.store.isGenerating || this.autoGenerationAttempted) return;
    void guarded(log.error, 'Erro ao iniciar geração automática de código', () =>
      this.ensurePairingCodeGeneration(),
    );
  }

  /** Sees every accepted frame: an answer to a request can come in many of them. */
  handlePairingCodeResponse(frame: SocketEnvelope): void {
    const type = normalizeMessageType(frame.type);
    const data = asRecord(frame.data);
    if (type === EVENT.TV_CODE_AUTHENTICATE && data['success']) {
      guardedSync(log.warn, 'Erro ao limpar timeouts pós-autenticação', () => this.endPairing());
    }

    if (this.requests.pendingCount === 0) {
      log.debug('Nenhum callback ativo para resposta de código');
      return;
    }
    if (!this.link.isConnectedWs()) {
      log.warn('Resposta de código recebida enquanto desconectado - ignorando');
      this.requests.failAll('Conexão perdida durante processamento');
      return;
    }
    const reply = readCodeReply(type, data);
    if (reply) this.requests.answerOldest(reply);
  }

  /** A code that the server sends of its own accord. */
  handlePairingCodeReceived(code: string): void {
    if (!code) return;
    this.store.applyExternal(code);
    log.info('Pairing code received via external handler');
    this.refresh.start();
  }

  invalidatePairingCode(): void {
    log.info('Invalidando código de pareamento atual');
    this.store.reset();
    this.requests.callOffLimits();
    this.refresh.clear();
  }

  markPairingCodeAsUsed(): void {
    if (!this.store.code) return;
    log.info('Marcando código como usado para autenticação');
    this.store.markUsed();
  }

  getCurrentPairingCode(): string | null {
    return this.store.isExpired() ? null : this.store.code;
  }

  getPairingCodeState(): PairingCodeState {
    return this.store.snapshot();
  }

  isGeneratingPairingCode(): boolean {
    return this.store.isGenerating;
  }

  stopCodeRefresh(): void {
    this.refresh.stop();
  }

  onConnectionStable(): void {
    if (!this.store.isGenerating) return;
    log.info('Limpando flag isGenerating pendente após reconexão estável');
    this.store.clearGenerating();
  }

  onDisconnect(): void {
    this.autoGenerationAttempted = false;
    this.requests.failAll('Conexão perdida durante geração de código');
    this.invalidatePairingCode();
  }

  /** The owner closes the connection: nothing has failed, but nobody may be left waiting either. */
  onManualDisconnect(): void {
    this.abandon();
    this.requests.forgetAll();
    this.store.clearGenerating();
  }

  private abandon(): void {
    this.autoGenerationAttempted = false;
    this.requests.cancelRetry();
    this.refresh.clear();
    this.connection.refuse('Desconectado durante geração de código');
    this.requests.refuseCallers('Desconectado durante geração de código');
  }

  private endPairing(): void {
    this.markPairingCodeAsUsed();
    // Whoever still waits is answered once the pairing has reached the store, and then has nothing to report.
    this.requests.callOffLimits();
    this.requests.cancelRetry();
    this.store.clearGenerating();
    this.refresh.stop();
  }

  private async waitForConnection(): Promise<void> {
    await this.connection.run((waitedMs) => {
      if (this.link.isConnectedWs()) return true;
      if (waitedMs >= CONNECTION_LIMIT_MS) throw new Error('Timeout aguardando conexão WebSocket');
      return undefined;
    });
    log.info('Conexão estabelecida, iniciando geração de código...');
  }
}
