import { EVENT } from '../../constants/events';
import { PAIRING_CODE_GENERATION_CONFIG } from '../../constants/timingConstants';
import { computeBackoffDelay } from '../../lib/computeBackoffDelay';
import { errorText } from '../../lib/errorText';
import { Listeners } from '../../lib/Listeners';
import { asRecord } from '../../lib/records';
import { SingleFlight } from '../../lib/SingleFlight';
import { sleep } from '../../lib/sleep';
import { getLogger } from '../logging/getLogger';
import { type PairingPolling, pairingPolling } from '../pairing/PairingPolling';
import { pendingReloadCoordinator } from '../restart/PendingReloadCoordinator';
import type { Screen } from '../screen';
import { normalizeMessageType } from './frames/incomingFrame';
import { CodeRefreshScheduler } from './pairing/CodeRefreshScheduler';
import { readCodeReply } from './pairing/codeReply';
import { CodeRequests, CodeTimeout } from './pairing/CodeRequests';
import { buildPairingCodeMetadata, type PairingCodeMetadata } from './pairing/pairingCodeMetadata';
import { type PairingCodeState, PairingCodeStore } from './pairing/PairingCodeStore';
import type { SocketEnvelope, SocketLink } from './socketTypes';
import type { TimerManager } from './TimerManager';

export type { PairingCodeState };

const log = getLogger('web-socket');

const CONNECTION_CHECK_MS = 500;
const CONNECTION_LIMIT_MS = 9500;
const COUNTDOWN_MS = 1000;
const { BASE_DELAY: baseMs, MAX_DELAY: maxMs } = PAIRING_CODE_GENERATION_CONFIG;

/** What people see of the code, or in its place. */
export interface ShownPairingCode {
  /** Empty when there is none. */
  pairingCode: string;
  pairingCodeMetadata: PairingCodeMetadata | null;
  isGeneratingCode: boolean;
  codeGenerationError: string | null;
}

/**
 * The one owner of the code by which a screen is paired: gets it from the server, counts it down, replaces it in time,
 * and looks for the pairing that it leads to. When there is none to be had it tries again by itself, with growing pauses
 * while the connection stands, and else when the next one opens.
 */
export class PairingCodeManager {
  private readonly store = new PairingCodeStore();
  private readonly refresh: CodeRefreshScheduler;
  private readonly requests: CodeRequests;
  private readonly generation = new SingleFlight<string>();
  private readonly changes = new Listeners<[ShownPairingCode]>((error) =>
    log.error('Erro ao mostrar código de pareamento', { error: errorText(error) }),
  );
  /** For people, when there is no code. */
  private failure: string | null = null;
  /** The server tells of a pairing on the connection on which it gave the code. */
  private isOfThisConnection = false;
  /** A code has been asked for since the last disconnect. */
  private autoGenerationAttempted = false;
  /** What began before a reset must not write after it. */
  private resets = 0;

  constructor(
    private readonly link: SocketLink,
    private readonly screen: Pick<Screen, 'tvId' | 'awaitsPairing'>,
    private readonly timers: TimerManager,
    private readonly polling: Pick<PairingPolling, 'ask' | 'ensureLayer2PollingActive'> = pairingPolling,
  ) {
    this.refresh = new CodeRefreshScheduler(timers, () => {
      // A restart that waits brings a new code, too.
      if (!pendingReloadCoordinator.tryFlushAtBoundary(() => this.renew())) this.renew();
    });
    this.requests = new CodeRequests(link, screen, (code) => this.take(code, 'applyGenerated'));
  }

  get pendingCallbacksCount(): number {
    return this.requests.pendingCount;
  }

  get autoGenAttempted(): boolean {
    return this.autoGenerationAttempted;
  }

  /** Told at every change, and each second while there is a code. Returns the way to leave. */
  onChange(listener: (shown: ShownPairingCode) => void): () => void {
    return this.changes.add(listener);
  }

  /** The current code, the one that is on its way, or a new one. Rejects when there is none to be had now. */
  async ensurePairingCodeGeneration(): Promise<string> {
    this.autoGenerationAttempted = true;
    if (!this.screen.awaitsPairing) throw new Error('TV já autenticada');
    const code = this.isOfThisConnection ? this.getCurrentPairingCode() : null;
    if (!code) return this.generate();
    if (!this.refresh.isActive()) this.refresh.start();
    return code;
  }

  /** For a code that is of no use any more, whatever its age. */
  async forceNewPairingCodeGeneration(): Promise<string> {
    if (!this.screen.awaitsPairing) throw new Error('TV já autenticada');
    log.info('Forçando nova geração de código - limpando estado anterior');
    this.store.dropCode();
    return this.generate();
  }

  autoGenerate(): void {
    if (!this.link.isConnectedWs() || this.autoGenerationAttempted) return;
    this.autoGenerationAttempted = true;
    this.renew();
  }

  /** Sees every accepted frame: an answer to a request can come in many of them. */
  handlePairingCodeResponse(frame: SocketEnvelope): void {
    const type = normalizeMessageType(frame.type);
    const reply = readCodeReply(type, asRecord(frame.data));
    if (!reply) return;
    if (this.requests.pendingCount > 0) this.requests.answer(reply);
    // An earlier reply has come late and served all. But only the newest code is good, and nobody else reads this message.
    else if ('code' in reply && type === EVENT.TV_CODE_REGISTER_RESPONSE) {
      this.handlePairingCodeReceived(reply.code);
    }
  }

  /** A code that the server sends of its own accord. */
  handlePairingCodeReceived(code: string): void {
    if (!code || (code === this.store.code && this.isOfThisConnection)) return;
    log.info('Pairing code received via external handler');
    this.take(code, 'applyExternal');
  }

  /** The screen is paired: nothing of its pairing is left to be seen. */
  markPairingCodeAsUsed(): void {
    if (this.store.code) log.info('Marcando código como usado para autenticação');
    this.store.markUsed();
    this.failure = null;
    this.refresh.clear();
    this.tell();
  }

  /** Nothing stays of the code, nor of the requests for another. */
  invalidatePairingCode(): void {
    log.info('Invalidando código de pareamento atual');
    this.resets += 1;
    this.generation.forget();
    this.requests.failAll('Desconectado durante geração de código');
    this.refresh.clear();
    this.store.reset();
    this.failure = null;
    this.tell();
  }

  resetAutoGeneration(): void {
    this.autoGenerationAttempted = false;
    if (this.store.code) this.invalidatePairingCode();
  }

  getCurrentPairingCode(): string | null {
    return this.isPairingCodeExpired() || this.store.usedForAuth ? null : this.store.code;
  }

  getPairingCodeState(): PairingCodeState {
    return this.store.snapshot();
  }

  isGeneratingPairingCode(): boolean {
    return this.store.isGenerating;
  }

  isPairingCodeExpired(): boolean {
    return this.store.isExpired();
  }

  stopCodeRefresh(): void {
    this.refresh.stop();
  }

  /** The connection is lost, or didn't come about. Whoever types the code meanwhile has paired the screen all the same. */
  onDisconnect(): void {
    this.autoGenerationAttempted = false;
    this.isOfThisConnection = false;
    this.refresh.clear();
    this.requests.failAll('Conexão perdida durante geração de código');
    if (!this.store.code) this.sayThatNetworkIsMissing();
  }

  /** The owner closes the connection, and nobody knows when the next one comes. */
  onManualDisconnect(): void {
    this.reset();
  }

  reset(): void {
    this.autoGenerationAttempted = false;
    this.invalidatePairingCode();
  }

  sayThatNetworkIsMissing(text = 'Erro de rede: verifique sua conexão'): void {
    if (!this.screen.awaitsPairing) return;
    this.failure = text;
    this.tell();
  }

  private generate(): Promise<string> {
    return this.generation.run(async () => {
      const { resets } = this;
      const isCurrent = () => resets === this.resets;
      this.store.markGenerating();
      this.failure = null;
      this.tell();
      try {
        await this.untilConnected(isCurrent);
        // Somebody may have typed the last code, and the message about it got lost.
        if (this.store.ageMs !== Infinity) await this.polling.ask();
        return await this.requests.startPairingCodeGeneration();
      } catch (error) {
        if (isCurrent()) this.handlePairingCodeGenerationFailure(error);
        throw error;
      } finally {
        if (isCurrent()) this.store.clearGenerating();
        this.tell();
      }
    });
  }

  private async untilConnected(isWanted: () => boolean): Promise<void> {
    for (let waitedMs = 0; !this.link.isConnectedWs(); waitedMs += CONNECTION_CHECK_MS) {
      if (waitedMs >= CONNECTION_LIMIT_MS) throw new Error('Timeout aguardando conexão WebSocket');
      await sleep(CONNECTION_CHECK_MS);
      if (!isWanted()) throw new Error('Desconectado durante geração de código');
    }
  }

  private handlePairingCodeGenerationFailure(error: unknown): void {
    if (!this.screen.awaitsPairing) return;
    const attempts = this.store.markFailure();
    log.warn('Falha na geração de código', { error: errorText(error), attempts });
    if (!this.link.isConnectedWs()) {
      this.store.resetAttempts();
      if (!this.store.code) this.sayThatNetworkIsMissing();
      return;
    }
    if (!this.store.code) {
      this.failure =
        error instanceof CodeTimeout
          ? 'Timeout: servidor não respondeu a tempo'
          : 'Erro ao gerar código de pareamento';
    }
    const delayMs = computeBackoffDelay({ attempt: attempts + 1, baseMs, maxMs });
    this.store.setNextRetryTime(Date.now() + delayMs);
    this.refresh.retryAfter(delayMs);
  }

  /** The old code stays until the new one is there. What fails here is told, and tried again. */
  private renew(): void {
    if (this.screen.awaitsPairing && this.link.isConnectedWs()) this.generate().catch(() => undefined);
  }

  private take(code: string, apply: 'applyGenerated' | 'applyExternal'): void {
    if (!this.screen.awaitsPairing) {
      log.debug('Código de pareamento ignorado: TV não espera pareamento');
      return;
    }
    this.store[apply](code);
    this.isOfThisConnection = true;
    this.failure = null;
    this.refresh.start();
    this.timers.set('codeCountdown', () => this.countDown(), COUNTDOWN_MS, 'interval');
    this.polling.ensureLayer2PollingActive('pairing_code');
    this.tell();
  }

  private countDown(): void {
    if (this.store.isExpired() && !this.link.isConnectedWs()) {
      // Whoever typed it would be refused.
      this.store.dropCode();
      this.sayThatNetworkIsMissing();
    } else this.tell();
  }

  private tell(): void {
    const { code, usedForAuth, isGenerating, ageMs } = this.store;
    const shown = usedForAuth ? null : code;
    if (!shown) this.timers.clear('codeCountdown');
    const now = Date.now();
    this.changes.tell({
      pairingCode: shown ?? '',
      pairingCodeMetadata: shown ? buildPairingCodeMetadata(shown, Math.round(now - ageMs), now) : null,
      isGeneratingCode: isGenerating && !shown,
      codeGenerationError: this.failure,
    });
  }
}
