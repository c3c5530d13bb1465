import { useEffect, useRef } from 'react';

import { useEventCallback } from '../../hooks/useEventCallback';
import { useMediaDownloadStatus } from '../../hooks/media/useMediaDownloadStatus';
import { useMediaCacheVerification } from '../../hooks/media/useMediaCacheVerification';
import { getLogger } from '../../services/logging/getLogger';
import type { Media } from '../../services/media/Media';
import { isOnDisk } from '../../services/media/playability';
import { mediaCacheService } from '../../services/mediaCacheService';
import type { Showing } from '../../services/player/Showing';
import { useTVStore } from '../../stores/tv/tvStore';

const log = getLogger('media-screen');

const CACHE_WAIT_MS = 60_000;
const MOST_SKIPS = 10;

/** The file of the item on the screen, or null: then the screen moves on, at once when it has others to show. */
export function useMediaFile(
  media: Media | null,
  {
    playList,
    showingNumber,
    showing,
  }: {
    playList: readonly Media[];
    showingNumber: number;
    showing: Showing;
  },
): string | null {
  const { localPathVerified, verifiedLocalPath } = useMediaCacheVerification(media, showingNumber);
  const id = media?.id;
  const hasAlternatives = playList.some((item) => item.id !== id && isOnDisk(item));
  const isDownloading = useMediaDownloadStatus(media);
  // What is still being fetched isn't there, whatever the disk will say.
  useSkip(media, isDownloading ? (localPathVerified ?? false) : localPathVerified, hasAlternatives);

  const giveUp = useEventCallback((waitedFor: string) => {
    if (showing.media?.id !== waitedFor) return;
    log.warn('Cache wait timeout (60s) — skipping media', { id: waitedFor });
    showing.fail('Cache wait timeout');
  });
  const isWaiting = localPathVerified !== true;
  useEffect(() => {
    if (!id || !isWaiting) return undefined;
    const timer = setTimeout(() => giveUp(id), CACHE_WAIT_MS);
    return () => clearTimeout(timer);
  }, [id, isWaiting, giveUp]);

  useFileInUse(media?.localPath);
  return verifiedLocalPath;
}

/** Moves past an item without a file, but not for ever: a list in which nothing is there must come to rest. */
function useSkip(media: Media | null, localPathVerified: boolean | null, hasAlternatives: boolean): void {
  const chain = useRef(0);
  const lastSkipped = useRef<string | null>(null);
  const { id, type } = media ?? {};
  useEffect(() => {
    if (localPathVerified) {
      chain.current = 0;
      lastSkipped.current = null;
      return;
    }
    if (!id || localPathVerified === null || !hasAlternatives || lastSkipped.current === id) return;
    if (chain.current >= MOST_SKIPS) {
      log.warn('[SKIP] Circuit breaker — too many consecutive skips', { count: chain.current });
      return;
    }
    lastSkipped.current = id;
    chain.current += 1;
    log.info('[SKIP] Skipping uncached media — cached alternatives available', {
      id,
      type,
      chain: chain.current,
    });
    if (useTVStore.getState().skipToNextCached()) return;
    lastSkipped.current = null;
    chain.current -= 1;
    log.warn('[SKIP] skipToNextCached returned false — guard reset');
  }, [id, type, localPathVerified, hasAlternatives]);
}

/** The cache must not delete what is on the screen. */
function useFileInUse(path: string | undefined): void {
  useEffect(() => {
    if (!path) return undefined;
    mediaCacheService.markFileInUse(path);
    return () => mediaCacheService.unmarkFileInUse(path);
  }, [path]);
}
