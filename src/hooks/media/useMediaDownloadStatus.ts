/*
 * Asks the cache every 500 ms whether a media's file is being fetched, and gives the answer to
 * React as an external store. A media that is downloaded already, or none at all, leaves no id to
 * follow: the answer is false and no timer runs.
 */
import { useCallback, useSyncExternalStore } from 'react';

import { getLogger } from '../../services/logging/getLogger';
import type { Media } from '../../services/media/Media';
import { mediaCacheService } from '../../services/mediaCacheService';

const log = getLogger('media-download-status');

const CHECK_MS = 500;

/** Whether the cache is fetching the file of a media that has none yet. */
export function useMediaDownloadStatus(media: Media | null): boolean {
  const id = media?.isDownloaded === true ? undefined : media?.id;
  const isDownloading = () => id !== undefined && mediaCacheService.isDownloadInProgress(id);
  const follow = useCallback(
    (tell: () => void) => {
      if (id === undefined) return () => undefined;
      // Serves the log alone; a download that begins and ends between two checks leaves no line.
      let wasDownloading = false;
      const timer = setInterval(() => {
        const isNow = mediaCacheService.isDownloadInProgress(id);
        if (wasDownloading && !isNow) log.info('Download complete via polling', { id });
        wasDownloading = isNow;
        tell();
      }, CHECK_MS);
      return () => clearInterval(timer);
    },
    [id],
  );
  return useSyncExternalStore(follow, isDownloading);
}
