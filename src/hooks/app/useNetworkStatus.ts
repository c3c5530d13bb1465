import { useEffect, useState } from 'react';

import { guarded } from '../../lib/guarded';
import { device, type NetworkReading } from '../../platform';
import { getLogger } from '../../services/logging/getLogger';
import { healthConnectivityTracker } from '../../services/telemetry/healthConnectivityTracker';

const log = getLogger('network-status');

export type NetworkStatus = Pick<NetworkReading, 'isConnected' | 'isInternetReachable' | 'type'>;

const INITIAL: NetworkStatus = { isConnected: true, isInternetReachable: null, type: 'wifi' };

export function useNetworkStatus(): NetworkStatus {
  const [status, setStatus] = useState(INITIAL);
  useEffect(() => {
    const take = ({ isConnected, isInternetReachable, type }: NetworkReading) => {
      setStatus({ isConnected, isInternetReachable, type });
      healthConnectivityTracker.setInternetReachable(isInternetReachable ?? isConnected);
    };
    void guarded(log.warn, 'Falha ao ler estado da rede', () => device.network.read().then(take));
    return device.network.subscribe(take);
  }, []);
  return status;
}
