import { errorText } from '../../../lib/errorText';
import { sleep } from '../../../lib/sleep';
import { getDeviceCapability } from '../../device/deviceCapability';
import { getLogger } from '../../logging/getLogger';
import type { Media } from '../../media/Media';
import { classifyDownloadError } from '../download/classifyDownloadError';
import { BrokenLineError } from '../download/receivedFile';
import type { CacheRooms } from '../rooms';

const log = getLogger('media-cache');

const RETRY_WAITS_MS = [3_000, 8_000];

/** Fetches media in the given order, a few at a time. */
export class DownloadQueue {
  private readonly waiting: Media[];

  constructor(
    private readonly downloader: Pick<CacheRooms['downloader'], 'downloadMedia'>,
    medias: readonly Media[],
    private readonly onResult: (media: Media) => void,
    private readonly isOver: () => boolean,
  ) {
    this.waiting = [...medias];
  }

  /** Completes when every media has its file or is given up for now. Never rejects. */
  async processDownloadTasks(workers: number): Promise<void> {
    const count = Math.max(1, Math.min(workers, this.waiting.length));
    await Promise.all(Array.from({ length: count }, () => this.runWorker()));
  }

  private async runWorker(): Promise<void> {
    const { downloadPacingMs } = getDeviceCapability();
    for (let media = this.waiting.shift(); media && !this.isOver(); media = this.waiting.shift()) {
      const result = await this.fetch(media);
      if (result?.isDownloaded) this.onResult(result);
      // A weak television needs the pause to free its memory, and any one to answer its viewers.
      if (this.waiting.length > 0) await sleep(downloadPacingMs);
    }
  }

  private async fetch(media: Media): Promise<Media | null> {
    for (let attempt = 0; !this.isOver(); attempt++) {
      try {
        return await this.downloader.downloadMedia(media, { isOver: this.isOver });
      } catch (error) {
        const { code, isPermanent } = classifyDownloadError(error);
        if (code === 'PERMANENT_FAILURE_COOLDOWN') return null;
        if (code === 'NETWORK_OFFLINE') {
          // The others would fail alike, for as long as the network is gone.
          this.waiting.length = 0;
          return null;
        }
        if (error instanceof BrokenLineError) attempt = 0;
        const delayMs = RETRY_WAITS_MS[attempt];
        const context = { id: media.id.slice(0, 8), attempt: attempt + 1, code, error: errorText(error) };
        if (isPermanent || delayMs === undefined) {
          log.error('Download falhou definitivamente', { ...context, isPermanent });
          log.warn('Download esgotou retries', { id: context.id, maxRetries: RETRY_WAITS_MS.length });
          return null;
        }
        log.warn('Download falhou — retry com backoff', { ...context, delayMs });
        await sleep(delayMs);
      }
    }
    return null;
  }
}
