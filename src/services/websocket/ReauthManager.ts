import { EVENT } from '../../constants/events';
import { computeBackoffDelay } from '../../lib/computeBackoffDelay';
import { errorText } from '../../lib/errorText';
import { Stopwatch } from '../../lib/Stopwatch';
import { getLogger } from '../logging/getLogger';
import type { Screen } from '../screen';
import { collectDeviceProfile } from './deviceProfile';
import type { SocketLink } from './socketTypes';
import type { TimerManager } from './TimerManager';

const log = getLogger('web-socket');

const MAX_ATTEMPTS = 15;
const CYCLE_LIMIT_MS = 600_000;
/** A server that refuses every message asks for each of them. */
const REQUEST_SPACING_MS = 30_000;

/**
 * Introduces the screen to the server: when that asks for it, and with growing pauses while the screen holds a token
 * and doesn't count as authenticated.
 */
export class ReauthManager {
  private attempts = 0;
  private readonly sinceCycleStarted = new Stopwatch();
  private readonly sinceIntroduced = new Stopwatch();
  private introducedToken: string | null = null;

  constructor(
    private readonly link: SocketLink,
    private readonly screen: Pick<Screen, 'tvId' | 'token' | 'isAuthenticated'>,
    private readonly timers: TimerManager,
    private readonly onAuthExhausted: (reason: string) => void,
  ) {}

  getState(): { attempts: number; isActive: boolean } {
    return { attempts: this.attempts, isActive: this.timers.isActive('reauth') };
  }

  clear(): void {
    this.timers.clear('reauth');
    this.attempts = 0;
    log.debug('Estado de reauth limpo');
  }

  onConnectionStable(): void {
    if (this.screen.isAuthenticated || !this.screen.token) {
      this.clear();
      return;
    }
    log.info('Enviando AUTHENTICATE após conexão estável');
    void this.sendAuthenticateFrame('onopen.stable');
    this.schedule();
  }

  /** The next connection doesn't know the screen yet. */
  onDisconnect(): void {
    this.clear();
    this.sinceIntroduced.reset();
  }

  /** Also for a screen that counts as authenticated: it is the server's view that matters. True when a frame went out. */
  async requestReauthenticate(reason: string): Promise<boolean> {
    if (!this.link.isConnectedWs()) return false;
    this.schedule();
    // A new token is news.
    if (this.sinceIntroduced.isWithin(REQUEST_SPACING_MS) && this.introducedToken === this.screen.token) {
      log.debug('requestReauthenticate coalescido (AUTHENTICATE recente)', { reason });
      return false;
    }
    log.info('requestReauthenticate: reenviando AUTHENTICATE imediatamente', { reason });
    return this.sendAuthenticateFrame(`requestReauthenticate.${reason}`);
  }

  /** True when the frame was handed to the socket. The tag tells the log who asked. */
  async sendAuthenticateFrame(tag: string): Promise<boolean> {
    if (!this.link.isConnectedWs()) return false;
    this.sinceIntroduced.start();
    this.introducedToken = this.screen.token;
    try {
      const profile = await collectDeviceProfile();
      // It may have been renewed meanwhile, or taken away.
      const { token, tvId } = this.screen;
      if (!token) {
        log.warn(`sendAuthenticateFrame: sem token [${tag}]`);
        return false;
      }
      this.introducedToken = token;
      return this.link.sendMessage({
        type: EVENT.AUTHENTICATE,
        data: { token, tvId, device_info: profile },
        timestamp: new Date().toISOString(),
      });
    } catch (error) {
      log.error(`Erro ao enviar AUTHENTICATE [${tag}]`, { error: errorText(error) });
      return false;
    }
  }

  private schedule(): void {
    if (!this.link.isConnectedWs() || this.screen.isAuthenticated) {
      this.clear();
      return;
    }
    if (this.attempts === 0) this.sinceCycleStarted.start();
    if (!this.sinceCycleStarted.isWithin(CYCLE_LIMIT_MS)) {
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
    this.timers.set('reauth', () => this.resend(), delayMs, 'timeout');
  }

  private async resend(): Promise<void> {
    const isConnected = this.link.isConnectedWs();
    const { isAuthenticated, token, tvId } = this.screen;
    if (!isConnected || isAuthenticated) {
      log.info(`Parando reauth: conectado=${isConnected}, autenticado=${isAuthenticated}`);
      this.clear();
      return;
    }
    if (!token) {
      log.warn('Sem token para re-identificação, abortando tentativa');
      this.clear();
      return;
    }

    log.info('Reenviando AUTHENTICATE', { attempt: this.attempts, tvId });
    await this.sendAuthenticateFrame(`reauth.attempt_${this.attempts}`);
    if (this.attempts < MAX_ATTEMPTS) {
      this.schedule();
    } else {
      log.warn('Limite de tentativas de reauth atingido pelo WebSocketService');
      this.giveUp();
    }
  }

  private giveUp(): void {
    this.clear();
    this.onAuthExhausted('network_timeout');
  }
}
