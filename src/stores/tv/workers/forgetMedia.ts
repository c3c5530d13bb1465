import { keepTrying } from '../../../lib/keepTrying';
import { guarded } from '../../../lib/guarded';
import { device } from '../../../platform';
import { LOCAL_MEDIA_DIR } from '../../../services/localUpload/mediaPersister';
import { getLogger } from '../../../services/logging/getLogger';
import { mediaCacheService } from '../../../services/mediaCacheService';
import { useLocalPlaylistStore } from '../../localPlaylistStore';

const log = getLogger('tv-factory-reset');

const ATTEMPTS = { mostAttempts: 6, baseMs: 5_000, maxMs: 60_000 };

/**
 * Deletes all media, also what phones have sent. A disk that refuses is asked again. One that refuses for good must not
 * keep the screen from a new owner: no list names the files any more, and the cache removes such files by itself.
 */
export async function forgetMedia(): Promise<void> {
  await guarded(log.debug, 'Falha ao desabilitar downloads', () =>
    mediaCacheService.setDownloadsEnabled(false),
  );
  await keepTrying(async (attempt) => {
    const size = await guarded(log.warn, 'Falha ao limpar cache de mídia', async () => {
      await device.files.delete(LOCAL_MEDIA_DIR);
      await useLocalPlaylistStore.getState().refresh();
      await mediaCacheService.clearAll();
      return mediaCacheService.getCacheSize();
    });
    if (size) log.error('Validação de limpeza falhou', { size, attempt });
    return size === 0;
  }, ATTEMPTS);
}
