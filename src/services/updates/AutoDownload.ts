import { computeBackoffDelay } from '../../lib/computeBackoffDelay';
import { uptimeMs } from '../../lib/Stopwatch';
import { getLogger } from '../logging/getLogger';
import type { UpdateService } from './updateService';
import type { UpdateStatusStore } from './updateStatus';

const log = getLogger('update-manager');

const AUTO_DL_BASE_DELAY_MS = 30_000;
const AUTO_DL_MAX_DELAY_MS = 300_000;
const MOST_RETRIES = 10;

/** Spread, so that a shop's screens don't all ask at once. */
const downloadBackoffMs = (retries: number): number =>
  computeBackoffDelay({
    attempt: retries + 1,
    baseMs: AUTO_DL_BASE_DELAY_MS * (0.8 + 0.4 * Math.random()),
    maxMs: AUTO_DL_MAX_DELAY_MS,
  });

/** Downloads an offered update by itself, and after a failure again, with growing pauses. */
export class AutoDownload {
  private retries = 0;
  /** In uptime. */
  private nextAt = -Infinity;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly service: Pick<UpdateService, 'downloadUpdate'>,
    private readonly status: UpdateStatusStore,
    private readonly isAllowed: () => boolean,
  ) {}

  /** To be called whenever it may be time for a download. */
  async attemptAutoDownload(): Promise<void> {
    clearTimeout(this.timer);
    const { isUpdateAvailable, isUpdatePending, isDownloading, isApplying, availableVersion } =
      this.status.getState();
    const isBusy = isUpdatePending || isDownloading || isApplying;
    if (!isUpdateAvailable || isBusy || !this.isAllowed()) return;

    const waitMs = this.nextAt - uptimeMs();
    if (waitMs > 0) {
      log.info('Auto-download throttled', { waitMs, retryCount: this.retries });
      this.timer = setTimeout(() => void this.attemptAutoDownload(), waitMs);
      return;
    }
    const attempt = this.retries;
    const backoffMs = downloadBackoffMs(attempt);
    this.nextAt = uptimeMs() + backoffMs;
    log.info('Auto-download attempt starting', {
      attempt,
      id: availableVersion ?? 'unknown',
      nextAllowedInMs: backoffMs,
      nextAttemptAt: new Date(Date.now() + backoffMs).toISOString(),
    });
    await this.service.downloadUpdate();
    this.retries = Math.min(attempt + 1, MOST_RETRIES);
    log.info('Auto-download scheduled next backoff', { retryCount: this.retries, backoffMs });
    // Without a network nothing has changed that would call here again.
    await this.attemptAutoDownload();
  }

  /** To be called when an update has come: the next one need not wait for what went wrong before. */
  resetBackoff(): void {
    this.retries = 0;
    this.nextAt = -Infinity;
    log.info('Auto-download backoff reset (pending detected)');
  }

  stop(): void {
    clearTimeout(this.timer);
  }
}
