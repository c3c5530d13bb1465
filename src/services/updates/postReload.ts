import { guarded } from '../../lib/guarded';
import { inTime } from '../../lib/inTime';
import { device, type KeyValueStore } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { mediaCacheService } from '../mediaCacheService';
import { postUpdateGrace } from '../pairing/PostUpdateGrace';
import { POST_RELOAD_KEY, RELOAD_TIME_KEY } from './PreparedRestart';

const log = getLogger('post-ota-reload');

const CACHE_CHECK_LIMIT_MS = 10_000;

/**
 * Sees whether this run follows a prepared restart, and looks after what that may have left. To be awaited before the
 * first connection, which forgets the mark; the look at the disk goes on behind it. Never rejects.
 */
export async function detectPostReload(
  storage: KeyValueStore = device.storage,
  cache: Pick<typeof mediaCacheService, 'reconcileAllMediasOnDisk'> = mediaCacheService,
  grace: Pick<typeof postUpdateGrace, 'start'> = postUpdateGrace,
): Promise<void> {
  const marks = await guarded(log.error, 'Detection error', () =>
    storage.getMany([POST_RELOAD_KEY, RELOAD_TIME_KEY]),
  );
  if (marks?.get(POST_RELOAD_KEY) !== 'true') return;
  log.info('Post-OTA reload detected', { reloadedAt: marks.get(RELOAD_TIME_KEY) ?? null });
  grace.start();
  void guarded(log.error, 'Media cache reconciliation failed', async () => {
    const abort = new AbortController();
    const counts = await inTime(
      cache.reconcileAllMediasOnDisk(abort.signal),
      CACHE_CHECK_LIMIT_MS,
      null,
      () => abort.abort(),
    );
    log.info('Media cache reconciled', counts ?? { timeoutMs: CACHE_CHECK_LIMIT_MS });
    await storage.remove(RELOAD_TIME_KEY);
  });
}
