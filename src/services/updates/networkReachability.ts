import { errorText } from '../../lib/errorText';
import { device, type Network } from '../../platform';
import { getLogger } from '../logging/getLogger';

const log = getLogger('network-reachability');

export interface NetworkReachability {
  isOnline: boolean;
  /** Null when the device doesn't say. */
  isInternetReachable: boolean | null;
}

/** A device that can't tell counts as online: the attempt itself will show. */
export async function getNetworkReachability(
  network: Pick<Network, 'read'> = device.network,
): Promise<NetworkReachability> {
  try {
    const { isConnected, isInternetReachable } = await network.read();
    return { isOnline: isConnected, isInternetReachable };
  } catch (error) {
    log.warn('Falha ao checar rede — assumindo online (fail-open)', { error: errorText(error) });
    return { isOnline: true, isInternetReachable: null };
  }
}

export const checkNetworkStatus = getNetworkReachability;

/** Whether the internet is reachable is the platform's guess, which a shop's firewall makes wrong for ever. */
export const isReachableForDownload = ({ isOnline }: NetworkReachability): boolean => isOnline;
