import { useEffect, useState } from 'react';

import { getLogger } from '../../services/logging/getLogger';
import type { Media } from '../../services/media/Media';
import { mediaCacheService } from '../../services/mediaCacheService';

const log = getLogger('media-download-status');

const POLL_MS = 500;

/** Whether the current media's file is still on its way. */
export function useMediaDownloadStatus(media: Media | null): boolean {
  const [downloadingId, setDownloadingId] = useState<string | null>(null);
  const id = media?.id;
  const isDownloaded = media?.isDownloaded === true;

  useEffect(() => {
    if (!id || isDownloaded) return undefined;
    const look = () => setDownloadingId(mediaCacheService.isDownloadInProgress(id) ? id : null);
    look();
    const timer = setInterval(look, POLL_MS);
    return () => clearInterval(timer);
  }, [id, isDownloaded]);

  const isDownloading = id !== undefined && !isDownloaded && downloadingId === id;
  useEffect(() => {
    if (isDownloading) return () => log.info('Download complete via polling', { id });
    return undefined;
  }, [isDownloading, id]);
  return isDownloading;
}
