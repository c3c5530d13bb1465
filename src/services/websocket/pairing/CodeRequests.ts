import { EVENT } from '../../../constants/events';
import { PAIRING_CODE_GENERATION_CONFIG } from '../../../constants/timingConstants';
import { computeBackoffDelay } from '../../../lib/computeBackoffDelay';
import { errorText } from '../../../lib/errorText';
import { sleep } from '../../../lib/sleep';
import { tvIdentityManager } from '../../identity/tvIdentityManager';
import { getLogger } from '../../logging/getLogger';
import type { Screen } from '../../screen';
import { collectDeviceProfile } from '../deviceProfile';
import type { SocketEnvelope, SocketLink } from '../socketTypes';
import type { TimerManager } from '../TimerManager';
import type { CodeReply } from './codeReply';
import { PairingCallbackRegistry } from './PairingCallbackRegistry';
import type { PairingCodeStore } from './PairingCodeStore';
import { SharedWait } from './SharedWait';

const log = getLogger('web-socket');

const { MAX_RETRIES, BASE_DELAY, MAX_DELAY, RESET_AFTER_ATTEMPTS, TIMEOUT } = PAIRING_CODE_GENERATION_CONFIG;
/** Lets a connection that was only just made settle. */
const PREPARATION_MS = 1000;
/** For the reply to a request that another one has overtaken. */
const OVERTAKEN_MS = 3000;

interface Caller {
  resolve(code: string | Promise<string>): void;
  refuse(text: string): void;
  limit: ReturnType<typeof setTimeout>;
}

/**
 * Asks the server for codes. A request outlives its caller: a reply that comes after the caller was refused still
 * brings a good code. The caller in turn is always answered, also when the reply never comes.
 */
export class CodeRequests {
  private readonly registry = new PairingCallbackRegistry();
  private readonly callers = new Map<string, Caller>();
  private readonly generation: SharedWait<string>;

  constructor(
    private readonly link: SocketLink,
    private readonly screen: Pick<Screen, 'tvId' | 'isAuthenticated'>,
    private readonly timers: TimerManager,
    private readonly store: PairingCodeStore,
    private readonly onCode: () => void,
  ) {
    this.generation = new SharedWait(timers, 'waitForPairingCodeGeneration', 1000);
  }

  get pendingCount(): number {
    return this.registry.size;
  }

  async start(): Promise<string> {
    if (this.screen.isAuthenticated) throw new Error('TV já autenticada');
    log.info('Iniciando geração de código de pareamento...', { connId: this.link.connection.id });
    this.callOffLimits();

    const attemptId = `attempt_${Date.now()}_${Math.random()}`;
    const code = new Promise<string>((resolve, reject) => {
      this.callers.set(attemptId, {
        resolve,
        refuse: (text) => reject(new Error(text)),
        limit: setTimeout(() => {
          log.warn('Timeout na geração de código de pareamento');
          this.fail(attemptId, 'Timeout na geração de código');
        }, TIMEOUT),
      });
    });
    this.registry.add(
      attemptId,
      (received) => this.succeed(attemptId, received),
      (text) => this.fail(attemptId, text),
    );
    // After registering, which fails the requests that are too old: that would end the generation and plan a retry.
    this.cancelRetry();
    this.store.markGenerating();
    void this.send(attemptId);
    return code;
  }

  /** The code of whatever request is under way, its retry included. */
  whenGenerated(): Promise<string> {
    return this.generation.run((waitedMs) => {
      const { code, isGenerating } = this.store;
      if (!this.link.isConnectedWs()) throw new Error('Desconectado durante geração de código');
      if (!isGenerating && code) {
        log.info('Código gerado após espera');
        return code;
      }
      if (waitedMs > 60_000) throw new Error('Timeout aguardando geração de código');
      if (!isGenerating && waitedMs >= 10_000) throw new Error('Falha na geração de código');
      return undefined;
    });
  }

  /** Replies don't say which request they belong to: they come in its order. */
  answerOldest(reply: CodeReply): void {
    const request = this.registry.oldest();
    if (!request) return;
    this.registry.delete(request.attemptId);
    if ('code' in reply) request.onCodeGenerated(reply.code);
    else request.onCodeError(reply.error);
  }

  failAll(reason: string): void {
    this.registry.clearAll(reason);
  }

  /** The requests end without having failed. */
  forgetAll(): void {
    this.registry.clearSilently();
  }

  refuseCallers(text: string): void {
    for (const caller of this.callers.values()) {
      clearTimeout(caller.limit);
      caller.refuse(text);
    }
    this.callers.clear();
    this.generation.refuse(text);
  }

  /** No pending request can fail for lack of time any more. Its caller takes the next code that comes, whoever asked. */
  callOffLimits(): void {
    for (const [attemptId, caller] of this.callers) {
      clearTimeout(caller.limit);
      caller.limit = setTimeout(() => {
        this.callers.delete(attemptId);
        caller.resolve(this.whenGenerated());
      }, OVERTAKEN_MS);
    }
  }

  cancelRetry(): void {
    this.timers.clear('pairingRetry');
  }

  private async send(attemptId: string): Promise<void> {
    try {
      const isSent = await this.requestPairingCode(attemptId);
      if (isSent) log.info('Solicitação de código enviada, aguardando resposta...');
    } catch (error) {
      if (this.hasEnded(attemptId)) return;
      const text = errorText(error) || 'Erro ao enviar solicitação';
      log.error('Erro ao enviar solicitação de código', { error: text });
      this.fail(attemptId, text);
    }
  }

  /** False when the request ended before it could be sent: its code would take the place of the one that is shown. */
  private async requestPairingCode(attemptId: string): Promise<boolean> {
    if (!this.link.isConnectedWs()) throw new Error('WebSocket não conectado');
    await sleep(PREPARATION_MS);
    if (!this.link.isConnectedWs()) throw new Error('Conexão perdida durante preparação');
    // The older code may have paired the screen meanwhile, and to register again would end that.
    if (this.screen.isAuthenticated) throw new Error('TV já autenticada');
    try {
      const frame = await this.buildFrame();
      if (this.hasEnded(attemptId)) return false;
      if (!this.link.sendMessage(frame)) throw new Error('Falha ao enviar tv_code_register');
      log.info('Mensagem tv_code_register enviada - aguardando código do servidor');
      return true;
    } catch (error) {
      log.error('Erro ao solicitar authCode', { error: errorText(error) });
      throw error;
    }
  }

  private hasEnded(attemptId: string): boolean {
    return !this.registry.get(attemptId);
  }

  private async buildFrame(): Promise<SocketEnvelope> {
    let { tvId } = this.screen;
    if (!tvId) {
      log.warn('tvId não encontrado no store, usando fallback com novo ID');
      tvId = await tvIdentityManager.getOrCreate();
    }
    return {
      type: EVENT.TV_CODE_REGISTER,
      data: { tvId, device_info: await collectDeviceProfile() },
      timestamp: new Date().toISOString(),
    };
  }

  private succeed(attemptId: string, code: string): void {
    const caller = this.release(attemptId);
    this.store.applyGenerated(code);
    this.callOffLimits();
    this.cancelRetry();
    log.info('Código de pareamento gerado com sucesso');
    this.onCode();
    caller?.resolve(code);
  }

  private fail(attemptId: string, text: string): void {
    const caller = this.release(attemptId);
    log.error('Falha na geração de código', { error: text });
    if (this.store.code) log.warn('Limpando código anterior após falha');
    const attempts = this.store.markFailure();

    if (attempts >= MAX_RETRIES) {
      this.store.resetAttempts();
      caller?.refuse(`Falha após ${MAX_RETRIES} tentativas: ${text}`);
      return;
    }
    const delayMs = computeBackoffDelay({
      attempt: (attempts % RESET_AFTER_ATTEMPTS) + 1,
      baseMs: BASE_DELAY,
      maxMs: MAX_DELAY,
    });
    this.store.setNextRetryTime(Date.now() + delayMs);
    if (attempts >= 2) {
      log.warn('Parando retry automático após 2 tentativas');
      caller?.refuse(`Falha persistente na geração de código: ${text}`);
      return;
    }
    this.timers.set('pairingRetry', () => this.retry(), delayMs, 'timeout');
    caller?.refuse(text);
  }

  private async retry(): Promise<void> {
    if (!this.link.isConnectedWs()) {
      log.warn('Conexão perdida durante retry de código');
      return;
    }
    log.info('Executando retry de geração de código...');
    try {
      await this.start();
      log.info('Código gerado com sucesso após retry');
    } catch (error) {
      log.error('Falha definitiva após retry', { error: errorText(error) });
    }
  }

  private release(attemptId: string): Caller | undefined {
    const caller = this.callers.get(attemptId);
    if (!caller) return undefined;
    clearTimeout(caller.limit);
    this.callers.delete(attemptId);
    return caller;
  }
}
