import { EVENT } from '../../../constants/events';
import { PAIRING_CODE_GENERATION_CONFIG } from '../../../constants/timingConstants';
import { failAfter } from '../../../lib/failAfter';
import { sleep } from '../../../lib/sleep';
import { tvIdentityManager } from '../../identity/tvIdentityManager';
import { getLogger } from '../../logging/getLogger';
import type { Screen } from '../../screen';
import { collectDeviceProfile } from '../deviceProfile';
import type { SocketEnvelope, SocketLink } from '../socketTypes';
import type { CodeReply } from './codeReply';
import { PairingCallbackRegistry } from './PairingCallbackRegistry';

const log = getLogger('web-socket');

/** Lets a connection that was only just made settle. */
const PREPARATION_MS = 1000;

export class CodeTimeout extends Error {
  override readonly message = 'Timeout na geração de código';
}

/** Asks the server for codes. A reply that comes after its caller has given up still brings a good one. */
export class CodeRequests {
  private readonly registry = new PairingCallbackRegistry();

  constructor(
    private readonly link: SocketLink,
    private readonly screen: Pick<Screen, 'tvId' | 'awaitsPairing'>,
    private readonly onCode: (code: string) => void,
  ) {}

  get pendingCount(): number {
    return this.registry.size;
  }

  /** Settles when `onCode` has been told, or rejects. */
  startPairingCodeGeneration(): Promise<string> {
    log.info('Iniciando geração de código de pareamento...', { connId: this.link.connection.id });
    const attemptId = `attempt_${Date.now()}_${Math.random()}`;
    const reply = new Promise<string>((resolve, reject) => {
      const succeed = (code: string) => {
        log.info('Código de pareamento gerado com sucesso');
        this.onCode(code);
        resolve(code);
      };
      this.registry.add(attemptId, succeed, (text) => reject(new Error(text)));
    });
    const exchange = Promise.race([reply, this.requestPairingCode(attemptId).then(() => reply)]);
    return failAfter(exchange, PAIRING_CODE_GENERATION_CONFIG.TIMEOUT, () => new CodeTimeout());
  }

  /**
   * Replies don't say which request they belong to, and one may never come: a code is good for all who wait. Else each
   * request would get the reply of the next one, too late, and ask for another.
   */
  answer(reply: CodeReply): void {
    for (let request = this.registry.oldest(); request; request = this.registry.oldest()) {
      this.registry.delete(request.attemptId);
      if ('error' in reply) return request.onCodeError(reply.error);
      request.onCodeGenerated(reply.code);
    }
  }

  failAll(reason: string): void {
    this.registry.clearAll(reason);
  }

  private async requestPairingCode(attemptId: string): Promise<void> {
    try {
      await sleep(PREPARATION_MS);
      if (!this.link.isConnectedWs()) throw new Error('Conexão perdida durante preparação');
      const frame = await this.buildFrame();
      // The screen may have been paired meanwhile, or got a code: to register again would end that.
      if (!this.screen.awaitsPairing || !this.registry.get(attemptId)) throw new Error('Código dispensado');
      if (!this.link.sendMessage(frame)) throw new Error('Falha ao enviar tv_code_register');
      log.info('Mensagem tv_code_register enviada - aguardando código do servidor');
    } catch (error) {
      this.registry.delete(attemptId);
      throw error;
    }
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
}
