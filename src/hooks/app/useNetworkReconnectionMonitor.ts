import { useEffect, useRef } from 'react';

import { useTVStore } from '../../stores/tv/tvStore';

const SETTLE_MS = 1_500;
const COOLDOWN_MS = 30_000;

/** When the internet comes back, a connection that seems to stand may be a dead one of before. */
export function useNetworkReconnectionMonitor(isInternetReachable: boolean | null): void {
  /** An internet that is there from the start doesn't come back. */
  const wasAway = useRef(false);
  useEffect(() => {
    if (isInternetReachable === false) wasAway.current = true;
    if (!isInternetReachable || !wasAway.current) return undefined;
    const timer = setTimeout(() => {
      wasAway.current = false;
      const tv = useTVStore.getState();
      if (tv.connected) {
        tv.requestReconnect('network_restored_force', { forceDisconnect: true, cooldownMs: COOLDOWN_MS });
      } else tv.immediateReconnect();
    }, SETTLE_MS);
    return () => clearTimeout(timer);
  }, [isInternetReachable]);
}
