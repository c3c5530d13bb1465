import { guarded } from '../../lib/guarded';
import { inTime } from '../../lib/inTime';
import { device, type KeyValueStore } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { mediaCacheService } from '../mediaCacheService';
import { postUpdateGrace } from './PostUpdateGrace';
import { ACCOUNT_KEYS } from '../persistence/storedKeys';
import { screen } from '../screen';

const log = getLogger('post-ota-reload');

const CACHE_CHECK_LIMIT_MS = 10_000;

type MediaCache = Pick<typeof mediaCacheService, 'reconcileAllMediasOnDisk'>;

/**
 * Tells whether this run follows a prepared restart, and looks after what that may have left: the look at the disk goes on
 * behind the answer. Never rejects.
 */
export async function detectPostReload(
  storage: KeyValueStore = device.storage,
  cache: MediaCache = mediaCacheService,
  grace: Pick<typeof postUpdateGrace, 'markPostOTABoot'> = postUpdateGrace,
): Promise<boolean> {
  const marks = await guarded(log.error, 'Detection error', () =>
    storage.getMany([ACCOUNT_KEYS.POST_RELOAD, ACCOUNT_KEYS.LAST_RELOAD_TIMESTAMP]),
  );
  if (marks?.get(ACCOUNT_KEYS.POST_RELOAD) !== 'true') return false;
  const reloadedAt = Number(marks.get(ACCOUNT_KEYS.LAST_RELOAD_TIMESTAMP));
  log.info('Post-OTA reload detected', {
    timestamp: reloadedAt ? new Date(reloadedAt).toISOString() : null,
    timeSinceReload: reloadedAt ? `${Date.now() - reloadedAt}ms` : null,
  });
  grace.markPostOTABoot();
  tellLogin();
  void guarded(log.error, 'Detection error', async () => {
    log.info('Post-OTA reload detected - state reconciliation initiated');
    if (!(await reconcileMediaCachePostOTA(cache))) {
      log.warn('Post-reload flags KEPT for retry - reconciliation failed');
      return;
    }
    log.info('State reconciliation completed successfully');
    await storage.removeMany([ACCOUNT_KEYS.POST_RELOAD, ACCOUNT_KEYS.LAST_RELOAD_TIMESTAMP]);
    log.info('Post-reload processing complete - flags cleared');
  });
  return true;
}

/** The start has brought it back by now, if there is one. */
function tellLogin(): void {
  const { isAuthenticated, tvId, userId } = screen;
  if (isAuthenticated) log.info('Auth data reloaded to store after OTA', { tvId, userId });
  else log.warn('Auth data incomplete or missing');
}

/** False when it failed. One that takes too long is left at that. */
async function reconcileMediaCachePostOTA(cache: MediaCache): Promise<boolean> {
  const abort = new AbortController();
  const isReconciled = await guarded(log.error, 'reconcileMediaCachePostOTA error', async () => {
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
    return true;
  });
  return isReconciled ?? false;
}
