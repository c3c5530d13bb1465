import { getLogger } from './logging/getLogger';
import type { Media } from './media/Media';
import type {
  DownloadCompletedEvent,
  DownloadedMediaStatus,
  DownloadFailedEvent,
  DownloadStartedEvent,
} from './mediaCache/downloadEvents';

export type * from './mediaCache/downloadEvents';

const log = getLogger('media-cache');

/** The media files on the device. This player downloads none yet, so it answers as an empty cache does. */
export class MediaCacheService {
  private downloadsEnabled = true;

  setDownloadsEnabled(enabled: boolean): void {
    if (enabled === this.downloadsEnabled) return;
    this.downloadsEnabled = enabled;
    log.info(enabled ? 'Downloads reabilitados' : 'Downloads desabilitados');
  }

  getDownloadsEnabled(): boolean {
    return this.downloadsEnabled;
  }

  async clearAll(): Promise<void> {}

  /** In bytes. */
  async getCacheSize(): Promise<number> {
    return 0;
  }

  /** The playlist as it was last stored with its files. */
  async getCachedMediaList(): Promise<Media[]> {
    return [];
  }

  async getDownloadedMediaStatusList(): Promise<DownloadedMediaStatus[]> {
    return [];
  }

  /** Corrects what an item says about its file. */
  async reconcileMediaState(media: Media): Promise<Media> {
    if (!media.isDownloaded) return media;
    const { localPath: _path, downloadedAt: _time, fileSize: _size, ...rest } = media;
    return { ...rest, isDownloaded: false, downloadInProgress: false };
  }

  // Each of these takes the one listener to an event of a download.

  setDownloadStartedCallback(_callback: (event: DownloadStartedEvent) => void): void {}

  setDownloadCompletedCallback(_callback: (event: DownloadCompletedEvent) => void): void {}

  setDownloadFailedCallback(_callback: (event: DownloadFailedEvent) => void): void {}
}

export const mediaCacheService = new MediaCacheService();
