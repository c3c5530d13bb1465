import { guarded } from '../../../lib/guarded';
import { getLogger } from '../../../services/logging/getLogger';
import { mediaCacheService } from '../../../services/mediaCacheService';
import type { TVStoreApi } from '../state';

const log = getLogger('tv-store');

/** When the server gives no playlist: a screen without one plays what it played last. Never rejects. */
export async function playCached(store: TVStoreApi): Promise<void> {
  const isWithoutPlaylist = () => store.getState().authenticated && store.getState()._rawMedias.length === 0;
  if (!isWithoutPlaylist()) return;
  await guarded(log.error, 'MEDIA_REFRESH FALLBACK: Erro ao carregar cache local', async () => {
    const cached = await mediaCacheService.getCachedMediaList();
    if (cached.length === 0) {
      log.warn('MEDIA_REFRESH FALLBACK: Cache local vazio - sem mídias para exibir');
      return;
    }
    log.info(`✅ MEDIA_REFRESH FALLBACK: Carregando ${cached.length} mídias do cache local`);
    const medias = await Promise.all(cached.map((media) => mediaCacheService.reconcileMediaState(media)));
    if (!isWithoutPlaylist()) return;
    await store.getState()._mediaController?.setMedias(medias);
    log.info(`✅ MEDIA_REFRESH FALLBACK: ${medias.length} mídias carregadas do cache`);
  });
}
