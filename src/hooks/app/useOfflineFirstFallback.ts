import { useEffect, useState } from 'react';

import { errorText } from '../../lib/errorText';
import { getLogger } from '../../services/logging/getLogger';
import { playStored } from '../../stores/tv/playlist/playStored';
import { useTVStore } from '../../stores/tv/tvStore';
import { useEventCallback } from '../useEventCallback';

const log = getLogger('lifecycle');

const PATIENCE_MS = 10_000;

/** A screen that is connected and still has nothing to play shows what its cache holds, or says that it waits. */
export function useOfflineFirstFallback(activeMediasCount: number, isConnected: boolean) {
  const [outcome, setOutcome] = useState<'waiting' | 'shown' | 'nothing'>('waiting');
  const isEmpty = activeMediasCount === 0;
  if (!isEmpty && outcome !== 'waiting') setOutcome('waiting');

  const isDue = isEmpty && isConnected && outcome === 'waiting';
  useEffect(() => {
    if (!isDue) return undefined;
    const timer = setTimeout(() => void showCached().then(setOutcome), PATIENCE_MS);
    return () => clearTimeout(timer);
  }, [isDue]);

  const handleMediaRetry = useEventCallback(() => {
    log.info('OFFLINE-FIRST: User triggered retry');
    setOutcome('waiting');
    useTVStore
      .getState()
      .refreshMediasNow('offline_fallback_user_retry', true)
      .catch((error: unknown) => log.error('OFFLINE-FIRST: Retry failed', { error: errorText(error) }));
  });

  return { mediaLoadingTimedOut: outcome === 'nothing', handleMediaRetry };
}

async function showCached(): Promise<'shown' | 'nothing'> {
  log.warn('OFFLINE-FIRST: Media loading timeout - attempting cache fallback');
  return (await playStored(useTVStore)) ? 'shown' : 'nothing';
}
