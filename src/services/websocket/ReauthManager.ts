import { EVENT } from '../../constants/events';
import { computeBackoffDelay } from '../../lib/computeBackoffDelay';
import { errorText } from '../../lib/errorText';
import { guarded } from '../../lib/guarded';
import { isWithin } from '../../lib/isWithin';
import { getLogger } from '../logging/getLogger';
import { collectDeviceProfile } from './deviceProfile';
import type { SocketAuthInfo, SocketEnvelope } from './socketTypes';
import type { TimerManager } from './TimerManager';

const log = getLogger('web-socket');

const MAX_ATTEMPTS = 15;
const CYCLE_LIMIT_MS = 600_000;
const COALESCE_MS = 3000;

export interface ReauthManagerHost {
  timerManager: TimerManager;
  isConnected(): boolean;
  isAuthenticated(): boolean;
  getAuthInfo(): SocketAuthInfo | undefined;
  sendMessage(envelope: SocketEnvelope): boolean;
  onAuthExhausted(reason: string): void;
}

/** Introduces the screen again, with growing pauses, while it holds a token and doesn't count as authenticated. */
export class ReauthManager {
  private attempts = 0;
  private startedAt = 0;
  private lastAuthFrameSentAt = 0;

  constructor(private readonly host: ReauthManagerHost) {}

  getState(): { attempts: number; isActive: boolean } {
    return { attempts: this.attempts, isActive: this.host.timerManager.isActive('reauth') };
  }

  clear(): void {
    this.pause();
    this.startedAt = 0;
    log.debug('Estado de reauth limpo');
  }

  /** The next request sends at once, however recent the last frame is. */
  resetCoalescing(): void {
    this.lastAuthFrameSentAt = 0;
  }

  onConnectionStable(): void {
    if (this.host.isAuthenticated() || !this.host.getAuthInfo()?.token) {
      this.pause();
      return;
    }
    log.info('Enviando AUTHENTICATE após conexão estável');
    void this.sendAuthenticateFrame('onopen.stable');
    this.schedule();
  }

  requestReauthenticate(reason: string): void {
    if (this.host.isAuthenticated() || !this.host.isConnected()) return;
    const now = Date.now();
    if (isWithin(COALESCE_MS, now - this.lastAuthFrameSentAt)) {
      log.debug('requestReauthenticate coalescido (AUTHENTICATE recente)', { reason });
    } else {
      log.info('requestReauthenticate: reenviando AUTHENTICATE imediatamente', { reason });
      this.lastAuthFrameSentAt = now;
      void this.sendAuthenticateFrame(`requestReauthenticate.${reason}`);
    }
    this.schedule();
  }

  schedule(): void {
    if (!this.host.isConnected() || this.host.isAuthenticated()) {
      this.pause();
      return;
    }
    if (this.attempts === 0) this.startedAt = Date.now();
    if (Date.now() - this.startedAt > CYCLE_LIMIT_MS) {
      log.warn('Reauth: cap de 10 minutos atingido — acionando onAuthExhausted');
      this.giveUp();
      return;
    }
    this.attempts = Math.min(this.attempts + 1, MAX_ATTEMPTS);
    const delayMs = computeBackoffDelay({
      attempt: this.attempts,
      baseMs: 3000,
      maxMs: 120_000,
      jitterMs: 1000,
    });
    log.info('Agendando re-identificação (AUTHENTICATE)', {
      attempt: this.attempts,
      delayMs,
      maxAttempts: MAX_ATTEMPTS,
    });
    this.host.timerManager.set('reauth', () => this.resend(), delayMs, 'timeout');
  }

  /** True when the frame was handed to the socket. The tag tells the log who asked. */
  async sendAuthenticateFrame(tag: string): Promise<boolean> {
    const info = this.host.getAuthInfo();
    if (!info?.token) {
      log.warn(`sendAuthenticateFrame: sem token [${tag}]`);
      return false;
    }
    if (!this.host.isConnected()) return false;
    try {
      const profile = await collectDeviceProfile();
      if (!this.host.isConnected()) return false;
      this.lastAuthFrameSentAt = Date.now();
      return this.host.sendMessage({
        type: EVENT.AUTHENTICATE,
        data: { token: info.token, tvId: info.tvId, device_info: profile },
        timestamp: new Date().toISOString(),
      });
    } catch (error) {
      log.error(`Erro ao enviar AUTHENTICATE [${tag}]`, { error: errorText(error) });
      return false;
    }
  }

  private async resend(): Promise<void> {
    const isConnected = this.host.isConnected();
    const isAuthenticated = this.host.isAuthenticated();
    if (!isConnected || isAuthenticated) {
      log.info(`Parando reauth: conectado=${isConnected}, autenticado=${isAuthenticated}`);
      this.clear();
      return;
    }
    const info = this.host.getAuthInfo();
    if (!info?.token) {
      log.warn('Sem token para re-identificação, abortando tentativa');
      this.clear();
      return;
    }

    log.info('Reenviando AUTHENTICATE', { attempt: this.attempts, tvId: info.tvId });
    await guarded(log.error, 'Erro ao reenviar AUTHENTICATE', () =>
      this.sendAuthenticateFrame(`reauth.attempt_${this.attempts}`),
    );
    if (this.attempts < MAX_ATTEMPTS) {
      this.schedule();
    } else {
      log.warn('Limite de tentativas de reauth atingido pelo WebSocketService');
      this.giveUp();
    }
  }

  private giveUp(): void {
    this.clear();
    this.host.onAuthExhausted('network_timeout');
  }

  private pause(): void {
    this.host.timerManager.clear('reauth');
    this.attempts = 0;
  }
}
