import { keepTrying } from '../../../lib/keepTrying';
import { guarded } from '../../../lib/guarded';
import { getLogger } from '../../../services/logging/getLogger';
import { mediaCacheService } from '../../../services/mediaCacheService';

const log = getLogger('tv-factory-reset');

const ATTEMPTS = { mostAttempts: 6, baseMs: 5_000, maxMs: 60_000 };

/**
 * Deletes the account's media. What phones have sent belongs to the television, and stays. A disk that refuses is asked
 * again. One that refuses for good must not keep the screen from a new owner: no list names the files any more, and the
 * cache removes such files by itself.
 */
export async function forgetMedia(): Promise<void> {
  await guarded(log.debug, 'Falha ao desabilitar downloads', () =>
    mediaCacheService.setDownloadsEnabled(false),
  );
  await keepTrying(async (attempt) => {
    const size = await guarded(log.warn, 'Falha ao limpar cache de mídia', async () => {
      await mediaCacheService.clearAll();
      return mediaCacheService.getCacheSize();
    });
    if (size) log.error('Validação de limpeza falhou', { size, attempt });
    return size === 0;
  }, ATTEMPTS);
}
