import { useEffect } from 'react';

import { getLogger } from '../../services/logging/getLogger';
import { useEventCallback } from '../useEventCallback';

const log = getLogger('media-auto-recovery');

const FIRST_RECONNECT_MS = 10_000;
const RECONNECT_EVERY_MS = 60_000;
const RETRY_EVERY_MS = 30_000;

interface AutoRecoveryOptions {
  isOffline: boolean;
  hasTimedOut: boolean;
  activeMediasCount: number;
  onForceReconnect: () => void;
  onRetry: () => void;
}

/** Keeps a player with nothing to play trying: for a connection while it is offline, then for a playlist. */
export function useMediaAutoRecovery({
  isOffline,
  hasTimedOut,
  activeMediasCount,
  ...callbacks
}: AutoRecoveryOptions): void {
  const reconnect = useEventCallback(callbacks.onForceReconnect);
  const retry = useEventCallback(callbacks.onRetry);
  const isEmpty = activeMediasCount === 0;

  useEffect(() => {
    if (!isOffline || !isEmpty) return undefined;
    log.info('Offline state detected - scheduling auto-reconnect', { intervalMs: RECONNECT_EVERY_MS });
    const first = setTimeout(() => {
      log.info(`Initial auto-reconnect attempt after ${FIRST_RECONNECT_MS}ms offline`);
      reconnect();
    }, FIRST_RECONNECT_MS);
    const later = setInterval(() => {
      log.info('Auto-reconnect attempt (offline timeout)');
      reconnect();
    }, RECONNECT_EVERY_MS);
    return () => {
      clearTimeout(first);
      clearInterval(later);
    };
  }, [isOffline, isEmpty, reconnect]);

  useEffect(() => {
    if (!hasTimedOut || !isEmpty) return undefined;
    log.info('Timeout state detected - scheduling auto-retry', { intervalMs: RETRY_EVERY_MS });
    const timer = setInterval(() => {
      log.info('Auto-retry attempt (timeout)');
      retry();
    }, RETRY_EVERY_MS);
    return () => clearInterval(timer);
  }, [hasTimedOut, isEmpty, retry]);
}
