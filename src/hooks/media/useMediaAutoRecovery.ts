/*
 * Sets timers that call back for as long as there is no active item, in one effect for being
 * offline and another for a load that has timed out. The two are independent and run side by side
 * when both conditions hold. Whether an attempt helped shows only in the caller's next options,
 * which end the timers through the cleanup.
 */
import { useEffect } from 'react';

import { getLogger } from '../../services/logging/getLogger';
import { useEventCallback } from '../useEventCallback';

const log = getLogger('media-auto-recovery');

/** In milliseconds. */
const PAUSES = {
  initialReconnectDelay: 10_000,
  offlineReconnectInterval: 60_000,
  timeoutRetryInterval: 30_000,
};

interface AutoRecoveryOptions {
  isOffline: boolean;
  hasTimedOut: boolean;
  activeMediasCount: number;
  onForceReconnect: () => void;
  onRetry: () => void;
}

/** Keeps a player with nothing to play trying: for a connection while it is offline, then for a playlist. */
export function useMediaAutoRecovery(
  { isOffline, hasTimedOut, activeMediasCount, ...callbacks }: AutoRecoveryOptions,
  pauses: Partial<typeof PAUSES> = {},
): void {
  const { initialReconnectDelay, offlineReconnectInterval, timeoutRetryInterval } = { ...PAUSES, ...pauses };
  // If these changed at each render, the effects that depend on them would restart their timers
  // each time, and an attempt might never come.
  const reconnect = useEventCallback(callbacks.onForceReconnect);
  const retry = useEventCallback(callbacks.onRetry);
  const isEmpty = activeMediasCount === 0;

  useEffect(() => {
    if (!isOffline || !isEmpty) return undefined;
    log.info('Offline state detected - scheduling auto-reconnect', { intervalMs: offlineReconnectInterval });
    // Both timers count from the same moment: by default the attempts come after 10, 60 and 120
    // seconds, not 10 and then 70.
    const first = setTimeout(() => {
      log.info(`Initial auto-reconnect attempt after ${initialReconnectDelay}ms offline`);
      reconnect();
    }, initialReconnectDelay);
    const later = setInterval(() => {
      log.info('Auto-reconnect attempt (offline timeout)');
      reconnect();
    }, offlineReconnectInterval);
    return () => {
      clearTimeout(first);
      clearInterval(later);
    };
  }, [isOffline, isEmpty, reconnect, initialReconnectDelay, offlineReconnectInterval]);

  useEffect(() => {
    if (!hasTimedOut || !isEmpty) return undefined;
    log.info('Timeout state detected - scheduling auto-retry', { intervalMs: timeoutRetryInterval });
    // There is no early attempt here; the first retry comes after a whole interval.
    const timer = setInterval(() => {
      log.info('Auto-retry attempt (timeout)');
      retry();
    }, timeoutRetryInterval);
    return () => clearInterval(timer);
  }, [hasTimedOut, isEmpty, retry, timeoutRetryInterval]);
}
