import { computeBackoffDelay } from '../../../lib/computeBackoffDelay';
import { errorText } from '../../../lib/errorText';
import { guarded } from '../../../lib/guarded';
import { sleep } from '../../../lib/sleep';
import { device } from '../../../platform';
import { LOCAL_MEDIA_DIR } from '../../../services/localUpload/mediaPersister';
import { getLogger } from '../../../services/logging/getLogger';
import { mediaCacheService } from '../../../services/mediaCacheService';
import { useLocalPlaylistStore } from '../../localPlaylistStore';

const log = getLogger('tv-factory-reset');

const MOST_ATTEMPTS = 6;
const PAUSE = { baseMs: 5_000, maxMs: 60_000 };

/**
 * Deletes all media, also what phones have sent. A disk that refuses is asked again. One that refuses for good must not keep the screen from a new
 * owner: no list names the files any more, and the cache removes such files by itself.
 */
export async function forgetMedia(): Promise<void> {
  await guarded(log.debug, 'Falha ao desabilitar downloads', () =>
    mediaCacheService.setDownloadsEnabled(false),
  );
  for (let attempt = 1; ; attempt += 1) {
    try {
      await device.files.delete(LOCAL_MEDIA_DIR);
      await useLocalPlaylistStore.getState().refresh();
      await mediaCacheService.clearAll();
      const size = await mediaCacheService.getCacheSize();
      if (size === 0) return;
      log.error('Validação de limpeza falhou', { size, attempt });
    } catch (error) {
      log.warn('Falha ao limpar cache de mídia', { attempt, error: errorText(error) });
    }
    if (attempt >= MOST_ATTEMPTS) return;
    await sleep(computeBackoffDelay({ attempt, ...PAUSE }));
  }
}
