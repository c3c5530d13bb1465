import { guarded } from '../../lib/guarded';
import { inTime } from '../../lib/inTime';
import { device, type KeyValueStore } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { mediaCacheService } from '../mediaCacheService';
import { postUpdateGrace } from './PostUpdateGrace';
import { POST_RELOAD_KEY, RELOAD_TIME_KEY } from './reloadMarks';

const log = getLogger('post-ota-reload');

const CACHE_CHECK_LIMIT_MS = 10_000;

type MediaCache = Pick<typeof mediaCacheService, 'reconcileAllMediasOnDisk'>;

/**
 * Sees whether this run follows a prepared restart, and looks after what that may have left. To be awaited before the
 * first connection, which forgets the mark; the look at the disk goes on behind it. Never rejects.
 */
export async function detectPostReload(
  storage: KeyValueStore = device.storage,
  cache: MediaCache = mediaCacheService,
  grace: Pick<typeof postUpdateGrace, 'start'> = postUpdateGrace,
): Promise<void> {
  const marks = await guarded(log.error, 'Detection error', () =>
    storage.getMany([POST_RELOAD_KEY, RELOAD_TIME_KEY]),
  );
  if (marks?.get(POST_RELOAD_KEY) !== 'true') return;
  const reloadedAt = Number(marks.get(RELOAD_TIME_KEY));
  log.info('Post-OTA reload detected', {
    timestamp: reloadedAt ? new Date(reloadedAt).toISOString() : null,
    timeSinceReload: reloadedAt ? `${Date.now() - reloadedAt}ms` : null,
  });
  grace.start();
  void guarded(log.error, 'Media cache reconciliation failed', async () => {
    await reconcileMediaCachePostOTA(cache);
    await storage.remove(RELOAD_TIME_KEY);
    log.info('Post-reload processing complete - flags cleared');
  });
}

async function reconcileMediaCachePostOTA(cache: MediaCache): Promise<void> {
  const abort = new AbortController();
  const counts = await inTime(
    cache.reconcileAllMediasOnDisk(abort.signal),
    CACHE_CHECK_LIMIT_MS,
    null,
    () => {
      log.warn('Media cache reconciliation timeout - aborting and skipping');
      abort.abort();
    },
  );
  if (counts && counts.cleanedOrphans + counts.markedForRedownload > 0) {
    log.info('Media cache reconciled', counts);
  }
}
