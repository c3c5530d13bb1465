import { errorText } from '../../lib/errorText';
import { failAfter } from '../../lib/failAfter';
import { sleep } from '../../lib/sleep';
import type { Wifi } from '../../platform';
import { getLogger } from '../logging/getLogger';

const log = getLogger('network-config-service');

const CONNECT_MS = 30_000;
/** Until the system says which network it is on. */
const SETTLE_MS = 2000;
/** How often that is asked of a television that may find its way back by itself. */
const CHECKS = 5;

/**
 * Joins networks. The system leaves the network in use before it knows whether the new one takes the password, and may
 * not return to it by itself: then this does.
 */
export class WifiJoining {
  /** The passwords of this run, by name; an open network's is empty. They are in no store and no log. */
  private readonly passwords = new Map<string, string>();

  constructor(private readonly wifi: Wifi) {}

  async currentSSID(): Promise<string | null> {
    const { ssid } = await this.wifi.current();
    return ssid?.replace(/^"|"$/g, '') || null;
  }

  /** Gives what went wrong, or null. */
  async join(ssid: string, password: string, isHidden = false): Promise<string | null> {
    let failure = 'Connection failed - verify password';
    try {
      const joining = this.wifi.connect(ssid, password, { isWep: false, isHidden });
      await failAfter(joining, CONNECT_MS, () => new Error('A conexao nao terminou. Tente novamente.'));
      await sleep(SETTLE_MS);
    } catch (error) {
      failure = `Error: ${errorText(error)}`;
    }
    if ((await this.currentSSID()) !== ssid) return failure;
    this.passwords.set(ssid, password);
    return null;
  }

  /** Tells whether the television is on the network again. Only open ones and those of this run can be joined anew. */
  async returnTo(ssid: string, isOpen: boolean): Promise<boolean> {
    const password = this.passwords.get(ssid) ?? (isOpen ? '' : undefined);
    for (let checks = 0; checks < CHECKS; checks += 1) {
      if ((await this.currentSSID()) === ssid) return true;
      if (password !== undefined) break;
      await sleep(SETTLE_MS);
    }
    const isBack = password !== undefined && (await this.join(ssid, password)) === null;
    log.info('Return to the network before', { ssid, isBack });
    return isBack;
  }
}
