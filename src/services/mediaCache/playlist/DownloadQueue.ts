import { errorText } from '../../../lib/errorText';
import { sleep } from '../../../lib/sleep';
import { getDeviceCapability } from '../../device/deviceCapability';
import { getLogger } from '../../logging/getLogger';
import type { Media } from '../../media/Media';
import { classifyDownloadError } from '../download/classifyDownloadError';
import type { CacheRooms } from '../rooms';

const log = getLogger('media-cache');

const RETRY_WAITS_MS = [3_000, 8_000];

type Rooms = Pick<CacheRooms, 'downloader' | 'session'>;

/** Fetches media in the given order, a few at a time. */
export class DownloadQueue {
  private readonly signal: AbortSignal;
  private readonly waiting: Media[];

  constructor(
    private readonly rooms: Rooms,
    medias: readonly Media[],
    private readonly onResult: (media: Media) => void,
  ) {
    this.signal = rooms.session.signal;
    this.waiting = [...medias];
  }

  /** Completes when every media has its file or is given up for now. Never rejects. */
  async process(workers: number): Promise<void> {
    const count = Math.max(1, Math.min(workers, this.waiting.length));
    await Promise.all(Array.from({ length: count }, () => this.work()));
  }

  private async work(): Promise<void> {
    const { downloadPacingMs } = getDeviceCapability();
    for (let media = this.waiting.shift(); media && !this.signal.aborted; media = this.waiting.shift()) {
      const result = await this.fetch(media);
      if (this.signal.aborted) return;
      if (result?.isDownloaded) this.onResult(result);
      // A weak television needs the pause to free its memory, and any one to answer its viewers.
      if (this.waiting.length > 0) await sleep(downloadPacingMs);
    }
  }

  private async fetch(media: Media): Promise<Media | null> {
    for (let attempt = 0; !this.signal.aborted; attempt++) {
      try {
        return await this.rooms.downloader.downloadMedia(media);
      } catch (error) {
        const { code, isPermanent } = classifyDownloadError(error);
        const delayMs = RETRY_WAITS_MS[attempt];
        const context = { id: media.id, attempt: attempt + 1, code, error: errorText(error) };
        if (isPermanent || delayMs === undefined) {
          log.error('Download falhou definitivamente', { ...context, isPermanent });
          return null;
        }
        log.warn('Download falhou — retry com backoff', { ...context, delayMs });
        await sleep(delayMs);
      }
    }
    return null;
  }
}
