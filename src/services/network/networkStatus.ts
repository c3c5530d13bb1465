/** What the device says of its network, for whoever shows it or acts upon it. */
import { create } from 'zustand';
import { subscribeWithSelector } from 'zustand/middleware';

import { guarded } from '../../lib/guarded';
import { device, type NetworkReading } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { healthConnectivityTracker } from '../telemetry/healthConnectivityTracker';

const log = getLogger('network-status');

export interface NetworkStatus extends Pick<NetworkReading, 'isConnected' | 'isInternetReachable' | 'type'> {
  isWifiEnabled: boolean;
}

export const useNetworkStatusStore = create<NetworkStatus>()(
  subscribeWithSelector((): NetworkStatus => ({
    isConnected: true,
    isInternetReachable: null,
    type: 'wifi',
    isWifiEnabled: true,
  })),
);

export async function followNetworkStatus(): Promise<void> {
  device.network.subscribe(take);
  await guarded(log.error, 'Erro ao obter estado inicial da rede', async () =>
    take(await device.network.read()),
  );
}

function take({ isConnected, isInternetReachable, type }: NetworkReading): void {
  healthConnectivityTracker.setInternetReachable(isInternetReachable ?? isConnected);
  const anterior = useNetworkStatusStore.getState();
  const novo = { isConnected, isInternetReachable, type, isWifiEnabled: type === 'wifi' };
  const isSame =
    isConnected === anterior.isConnected &&
    isInternetReachable === anterior.isInternetReachable &&
    type === anterior.type;
  if (isSame) return;
  useNetworkStatusStore.setState(novo);
  log.info('Status da rede alterado', { anterior, novo });
}
