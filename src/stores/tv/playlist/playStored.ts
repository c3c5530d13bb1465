import { guarded } from '../../../lib/guarded';
import { getLogger } from '../../../services/logging/getLogger';
import type { Media } from '../../../services/media/Media';
import { isOnDisk } from '../../../services/media/playability';
import { mediaCacheService } from '../../../services/mediaCacheService';
import { persistenceService } from '../../../services/persistenceService';
import { itemsToSkip } from '../../../services/restart/ShortLives';
import { holdsLogin } from '../login/session';
import type { TVStoreApi } from '../state';

const log = getLogger('tv-store');

/**
 * A screen without a playlist goes on with the one that it played last, at the item where it was: after a start, and
 * whenever the server gives none. True when it has something to play afterwards. Never rejects.
 */
export async function playStored(store: TVStoreApi): Promise<boolean> {
  const { _mediaController: controller } = store.getState();
  const isWanted = () =>
    holdsLogin(store.getState()) &&
    controller?.received === null &&
    store.getState()._mediaController === controller;
  await guarded(log.error, 'MEDIA_REFRESH FALLBACK: Erro ao carregar cache local', async () => {
    if (!isWanted()) return;
    const place = await persistenceService.getPlaylistPosition();
    const skipped = await itemsToSkip();
    const newest = await withFiles(await mediaCacheService.getCachedMediaList());
    const lastPlayed = newest.some(isOnDisk) ? [] : await withFiles(await readLastPlayed());
    const medias = newest.length > 0 ? newest : lastPlayed;
    // The server may have been faster, and knows better.
    if (!isWanted()) return;
    if (medias.length === 0) {
      log.warn('MEDIA_REFRESH FALLBACK: Cache local vazio - sem mídias para exibir');
      return;
    }
    log.info(`✅ MEDIA_REFRESH FALLBACK: Carregando ${medias.length} mídias do cache local`);
    controller?.startAt({ mediaId: null, currentMediaIndex: 0, ...place, skipped });
    controller?.resume(lastPlayed);
    await controller?.setMedias(medias);
    log.info(`✅ MEDIA_REFRESH FALLBACK: ${medias.length} mídias carregadas do cache`);
  });
  return store.getState()._rawMedias.length > 0;
}

/** The disk is asked only when no item claims to have its file: each is looked at again at its turn. */
async function withFiles(medias: readonly Media[]): Promise<readonly Media[]> {
  return medias.some(isOnDisk) ? medias : mediaCacheService.reconcileAllMediaStates(medias);
}

async function readLastPlayed(): Promise<readonly Media[]> {
  return (await persistenceService.getCompleteState())?.mediaState?.medias ?? [];
}
