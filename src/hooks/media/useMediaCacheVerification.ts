import { useEffect, useRef, useState } from 'react';

import { errorText } from '../../lib/errorText';
import { basename } from '../../lib/paths';
import { getLogger } from '../../services/logging/getLogger';
import type { Media } from '../../services/media/Media';
import { isOnDisk } from '../../services/media/playability';
import { mediaCacheService } from '../../services/mediaCacheService';
import { useTVStore } from '../../stores/tv/tvStore';
import { useEventCallback } from '../useEventCallback';

const log = getLogger('media-cache-verification');

/** What the disk says of the current media's file; `localPathVerified` is null until it has answered. */
export interface CacheVerdict {
  localPathVerified: boolean | null;
  verifiedLocalPath: string | null;
}

interface Answer extends CacheVerdict {
  mediaId: string;
}

const PENDING: CacheVerdict = { localPathVerified: null, verifiedLocalPath: null };

/**
 * Looks at each showing whether the file that a media names is there, or finds one that the store hasn't heard of yet.
 * What the last look at a media has found holds until the next one has ended.
 */
export function useMediaCacheVerification(media: Media | null, showingNumber: number): CacheVerdict {
  const [answer, setAnswer] = useState<Answer | null>(null);
  const { id, localPath, isDownloaded, url } = media ?? {};

  const lastId = useRef('none');
  const logTransition = useEventCallback(() => {
    if (!media || media.id === lastId.current) return;
    log.info('[TRANSITION] Media changed — cache verification pending', {
      from: lastId.current.slice(0, 8),
      to: media.id.slice(0, 8),
      type: media.type,
      hasLocalPath: Boolean(localPath),
      isDownloaded: isDownloaded === true,
    });
    lastId.current = media.id;
  });
  useEffect(logTransition, [logTransition, id]);

  const look = useEventCallback(async () => (media ? findFile(media) : null));
  useEffect(() => {
    if (!id) return undefined;
    let isCurrent = true;
    void look()
      .catch((error: unknown) => {
        log.error('Erro ao verificar arquivo no disco', { error: errorText(error) });
        return null;
      })
      .then((path) => {
        if (isCurrent) setAnswer({ mediaId: id, localPathVerified: path !== null, verifiedLocalPath: path });
      });
    return () => {
      isCurrent = false;
    };
  }, [look, id, localPath, isDownloaded, url, showingNumber]);

  return answer && answer.mediaId === id ? answer : PENDING;
}

/** Null when there is no file. One that is being replaced is there until the new one is. */
async function findFile(media: Media): Promise<string | null> {
  const known = await mediaCacheService.reconcileMediaState(media);
  if (!isOnDisk(known)) {
    if (isOnDisk(media)) {
      log.warn('Arquivo localPath não existe no disco', { file: basename(media.localPath ?? '') });
      void mediaCacheService.reportUnplayableFile(media);
    }
    return null;
  }
  if (!isOnDisk(media)) {
    log.info('Cache hit via hash index (store stale) — fixing store', { id: media.id });
    useTVStore.getState().takeFiles([known]);
  }
  return known.localPath ?? null;
}
