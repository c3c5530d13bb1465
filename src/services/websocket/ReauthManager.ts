import { EVENT } from '../../constants/events';
import { errorText } from '../../lib/errorText';
import { Stopwatch } from '../../lib/Stopwatch';
import { getLogger } from '../logging/getLogger';
import type { Screen } from '../screen';
import { collectDeviceProfile } from './deviceProfile';
import type { SocketLink } from './socketTypes';

const log = getLogger('web-socket');

/** A server that refuses every message asks for each of them. */
const REQUEST_SPACING_MS = 30_000;

/** Introduces the screen to the server: once on each connection, and again when the server asks for it. */
export class ReauthManager {
  private readonly sinceIntroduced = new Stopwatch();
  private introducedToken: string | null = null;
  /** On this connection. */
  private attempts = 0;

  constructor(
    private readonly link: SocketLink,
    private readonly screen: Pick<Screen, 'tvId' | 'token'>,
  ) {}

  /** `isActive`: the server may not have heard yet who the screen is. */
  getState(): { attempts: number; isActive: boolean } {
    return { attempts: this.attempts, isActive: this.sinceIntroduced.isWithin(REQUEST_SPACING_MS) };
  }

  /** The next connection doesn't know the screen yet. */
  clear(): void {
    this.attempts = 0;
    this.sinceIntroduced.reset();
  }

  /** True when a frame went out. */
  async requestReauthenticate(reason: string): Promise<boolean> {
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
    this.attempts += 1;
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
}
