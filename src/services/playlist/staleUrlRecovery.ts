import { BoundedMap } from '../../lib/BoundedMap';
import { guarded } from '../../lib/guarded';
import { Stopwatch, uptimeMs } from '../../lib/Stopwatch';
import { getLogger } from '../logging/getLogger';

const log = getLogger('stale-url-recovery');

/** What the server's storage answers for an address that holds no longer. */
const STALE_CODES = new Set(['HTTP_404', 'HTTP_403']);
const RECOVERY_COOLDOWN_MS = 600_000;
/** One playlist tells the addresses of all its items, and the usual one comes as often. */
const PAUSE_BETWEEN_FETCHES_MS = 300_000;
const MAX_TRACKED = 500;

interface DownloadFailure {
  mediaId: string;
  errorCode: string;
  isPermanent: boolean;
}

type RecoveryDecision =
  { attempt: true } | { attempt: false; reason: 'no_media_id' | 'not_stale_code' | 'cooldown' };

/**
 * Fetches the playlist anew when a media's address has gone stale, since the server may know the right one by now.
 * Once in a while for each media: one that stays broken must not have the screen fetch without end.
 */
export class StaleUrlRecoveryService {
  /** In uptime, by the media's id. */
  private readonly lastAttemptAt = new BoundedMap<number>(MAX_TRACKED);
  private readonly sinceFetch = new Stopwatch();

  shouldAttemptRecovery(mediaId: string, errorCode: string): RecoveryDecision {
    if (!mediaId) return { attempt: false, reason: 'no_media_id' };
    if (!STALE_CODES.has(errorCode)) return { attempt: false, reason: 'not_stale_code' };
    const lastAt = this.lastAttemptAt.get(mediaId) ?? -Infinity;
    const isTooSoon =
      uptimeMs() - lastAt < RECOVERY_COOLDOWN_MS || this.sinceFetch.isWithin(PAUSE_BETWEEN_FETCHES_MS);
    return isTooSoon ? { attempt: false, reason: 'cooldown' } : { attempt: true };
  }

  recordAttempt(mediaId: string): void {
    this.lastAttemptAt.set(mediaId, uptimeMs());
    this.sinceFetch.start();
  }

  /** Whether the playlist was fetched for it. Never rejects. */
  async handleDownloadFailure(
    { mediaId, errorCode, isPermanent }: DownloadFailure,
    refresh: (reason: string) => Promise<void>,
  ): Promise<boolean> {
    if (!isPermanent || !this.shouldAttemptRecovery(mediaId, errorCode).attempt) return false;
    // Before the fetch: one that fails counts as well.
    this.recordAttempt(mediaId);
    log.info('Stale-URL detectada — disparando refresh da playlist', {
      mediaId: mediaId.slice(0, 8),
      errorCode,
      note: 're-fetch para pegar URL corrigida do catálogo (anti-404)',
    });
    const isFetched = await guarded(log.warn, 'Refresh de recuperação de stale-URL falhou', async () => {
      await refresh('stale_url_404_recovery');
      return true;
    });
    return isFetched === true;
  }

  reset(): void {
    this.lastAttemptAt.clear();
    this.sinceFetch.reset();
  }
}

const shared = new StaleUrlRecoveryService();

export const getStaleUrlRecoveryService = (): StaleUrlRecoveryService => shared;
