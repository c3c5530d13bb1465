import { errorText } from '../../lib/errorText';
import { uptimeMs } from '../../lib/Stopwatch';
import { getLogger } from '../logging/getLogger';

const log = getLogger('stale-url-recovery');

/** What the server's storage answers for an address that holds no longer. */
const STALE_CODES = new Set(['HTTP_404', 'HTTP_403']);

export interface StaleUrlRecoveryOptions {
  recoveryCooldownMs?: number;
  maxTracked?: number;
  /** In uptime. */
  now?: () => number;
}

export interface DownloadFailure {
  mediaId: string;
  errorCode: string;
  isPermanent: boolean;
}

export type RecoveryDecision =
  { attempt: true } | { attempt: false; reason: 'no_media_id' | 'not_stale_code' | 'cooldown' };

/**
 * Fetches the playlist anew when a media's address has gone stale, since the server may know the right one by now.
 * Once in a while for each media: one that stays broken must not have the screen fetch without end.
 */
export class StaleUrlRecoveryService {
  private readonly recoveryCooldownMs: number;
  private readonly maxTracked: number;
  private readonly now: () => number;
  private readonly lastAttemptAt = new Map<string, number>();

  constructor({
    recoveryCooldownMs = 600_000,
    maxTracked = 500,
    now = uptimeMs,
  }: StaleUrlRecoveryOptions = {}) {
    this.recoveryCooldownMs = recoveryCooldownMs;
    this.maxTracked = maxTracked;
    this.now = now;
  }

  shouldAttemptRecovery(mediaId: string, errorCode: string): RecoveryDecision {
    if (!mediaId) return { attempt: false, reason: 'no_media_id' };
    if (!STALE_CODES.has(errorCode)) return { attempt: false, reason: 'not_stale_code' };
    const last = this.lastAttemptAt.get(mediaId);
    if (last !== undefined && this.now() - last < this.recoveryCooldownMs) {
      return { attempt: false, reason: 'cooldown' };
    }
    return { attempt: true };
  }

  recordAttempt(mediaId: string): void {
    this.lastAttemptAt.set(mediaId, this.now());
    const [oldest = ''] = this.lastAttemptAt.keys();
    if (this.lastAttemptAt.size > this.maxTracked) this.lastAttemptAt.delete(oldest);
  }

  /** True when the playlist was fetched for it. Never rejects. */
  async handleDownloadFailure(
    { mediaId, errorCode, isPermanent }: DownloadFailure,
    refresh: (reason: string) => Promise<void>,
  ): Promise<boolean> {
    if (!isPermanent || !this.shouldAttemptRecovery(mediaId, errorCode).attempt) return false;
    this.recordAttempt(mediaId);
    log.info('Stale-URL detectada — disparando refresh da playlist', {
      mediaId: mediaId.slice(0, 8),
      errorCode,
      note: 're-fetch para pegar URL corrigida do catálogo (anti-404)',
    });
    try {
      await refresh('stale_url_404_recovery');
      return true;
    } catch (error) {
      log.warn('Refresh de recuperação de stale-URL falhou', { error: errorText(error) });
      return false;
    }
  }

  reset(): void {
    this.lastAttemptAt.clear();
  }
}

let shared: StaleUrlRecoveryService | null = null;

export function getStaleUrlRecoveryService(): StaleUrlRecoveryService {
  shared ??= new StaleUrlRecoveryService();
  return shared;
}

export function resetStaleUrlRecoveryService(): void {
  shared = null;
}
