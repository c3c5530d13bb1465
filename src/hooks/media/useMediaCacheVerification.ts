import { useEffect, useState } from 'react';

import { errorText } from '../../lib/errorText';
import { basename } from '../../lib/paths';
import { getLogger } from '../../services/logging/getLogger';
import type { Media } from '../../services/media/Media';
import { mediaCacheService } from '../../services/mediaCacheService';
import { useTVStore } from '../../stores/tv/tvStore';

const log = getLogger('media-cache-verification');

/** What the disk says of the current media's file; `isThere` is null until it has answered. */
export interface CacheVerdict {
  isThere: boolean | null;
  path: string | null;
}

interface Answer extends CacheVerdict {
  mediaId: string;
}

const PENDING: CacheVerdict = { isThere: null, path: null };

/** Looks whether the file that a media names is there, or finds one that the store hasn't heard of yet. */
export function useMediaCacheVerification(media: Media | null): CacheVerdict {
  const [answer, setAnswer] = useState<Answer | null>(null);
  const { id, localPath, isDownloaded, url } = media ?? {};

  useEffect(() => {
    if (!id) return undefined;
    let isCurrent = true;
    void verify({ id, localPath, isDownloaded, url })
      .catch((error: unknown) => {
        log.error('Erro ao verificar arquivo no disco', { error: errorText(error) });
        return null;
      })
      .then((path) => {
        if (isCurrent) setAnswer({ mediaId: id, isThere: path !== null, path });
      });
    return () => {
      isCurrent = false;
    };
  }, [id, localPath, isDownloaded, url]);

  return answer && answer.mediaId === id ? answer : PENDING;
}

/** Null when there is no file. */
async function verify({
  id,
  localPath,
  isDownloaded,
  url,
}: Pick<Media, 'id'> &
  Partial<Record<'localPath' | 'url', string | undefined>> & {
    isDownloaded?: boolean | undefined;
  }): Promise<string | null> {
  if (localPath && isDownloaded) {
    if (await mediaCacheService.isMediaReadyAsync({ id, localPath, isDownloaded })) return localPath;
    log.warn('Arquivo localPath não existe no disco', { file: basename(localPath) });
    return null;
  }
  const found = url && !isDownloaded ? await mediaCacheService.getLocalPathForUrl(url) : null;
  if (!found) return null;
  log.info('Cache hit via hash index (store stale) — fixing store', { id });
  const medias = useTVStore
    .getState()
    .medias.map((item) =>
      item.id === id ? { ...item, isDownloaded: true, localPath: found, downloadInProgress: false } : item,
    );
  useTVStore.setState({ medias });
  return found;
}
