import { BoundedMap } from '../../lib/BoundedMap';
import { guarded } from '../../lib/guarded';
import { uptimeMs } from '../../lib/Stopwatch';
import { getLogger } from '../logging/getLogger';

const log = getLogger('stale-url-recovery');

/** What the server's storage answers for an address that holds no longer. */
const STALE_CODES = new Set(['HTTP_404', 'HTTP_403']);
const RECOVERY_COOLDOWN_MS = 600_000;
const MAX_TRACKED = 500;

interface DownloadFailure {
  mediaId: string;
  errorCode: string;
  isPermanent: boolean;
}

/**
 * Fetches the playlist anew when a media's address has gone stale, since the server may know the right one by now.
 * Once in a while for each media: one that stays broken must not have the screen fetch without end.
 */
export class StaleUrlRecoveryService {
  /** In uptime, by the media's id. */
  private readonly lastAttemptAt = new BoundedMap<number>(MAX_TRACKED);

  /** Never rejects. */
  async handleDownloadFailure(
    { mediaId, errorCode, isPermanent }: DownloadFailure,
    refresh: (reason: string) => Promise<void>,
  ): Promise<void> {
    if (!mediaId || !isPermanent || !STALE_CODES.has(errorCode)) return;
    const lastAt = this.lastAttemptAt.get(mediaId) ?? -Infinity;
    if (uptimeMs() - lastAt < RECOVERY_COOLDOWN_MS) return;
    this.lastAttemptAt.set(mediaId, uptimeMs());
    log.info('Stale-URL detectada — disparando refresh da playlist', {
      mediaId: mediaId.slice(0, 8),
      errorCode,
      note: 're-fetch para pegar URL corrigida do catálogo (anti-404)',
    });
    await guarded(log.warn, 'Refresh de recuperação de stale-URL falhou', () =>
      refresh('stale_url_404_recovery'),
    );
  }
}

const shared = new StaleUrlRecoveryService();

export const getStaleUrlRecoveryService = (): StaleUrlRecoveryService => shared;
