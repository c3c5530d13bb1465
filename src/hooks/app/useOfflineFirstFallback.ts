import { useEffect, useState } from 'react';

import { errorText } from '../../lib/errorText';
import { getLogger } from '../../services/logging/getLogger';
import { mediaCacheService } from '../../services/mediaCacheService';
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
  try {
    const { _mediaController, _rawMedias } = useTVStore.getState();
    // Its files are on their way: an older list has none left.
    if (_rawMedias.length > 0) return 'shown';
    const medias = await mediaCacheService.getCachedMediaList();
    if (medias.length === 0 || !_mediaController) {
      log.warn('OFFLINE-FIRST: Cache fallback - cache vazio');
      return 'nothing';
    }
    log.info(`OFFLINE-FIRST: Cache fallback - ${medias.length} mídias encontradas`);
    await _mediaController.setMedias(medias);
    return 'shown';
  } catch (error) {
    log.error('OFFLINE-FIRST: Cache fallback failed', { error: errorText(error) });
    return 'nothing';
  }
}
