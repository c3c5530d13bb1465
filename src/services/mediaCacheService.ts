import { basename } from '../lib/paths';
import { getLogger } from './logging/getLogger';
import type { Media } from './media/Media';
import { isOnDisk } from './media/playability';
import { classifyDownloadError, type DownloadErrorKind } from './mediaCache/download/classifyDownloadError';
import type {
  DownloadCompletedEvent,
  DownloadedMediaStatus,
  DownloadFailedEvent,
  DownloadStartedEvent,
} from './mediaCache/downloadEvents';
import { LayoutPictures } from './mediaCache/LayoutPictures';
import { compareMediaLists } from './mediaCache/playlist/compareMediaLists';
import { PlaylistDownloads } from './mediaCache/playlist/PlaylistDownloads';
import { makeRooms } from './mediaCache/rooms';
import { clearOldCache } from './mediaCache/upkeep/clearOldCache';
import { deleteMedia } from './mediaCache/upkeep/deleteMedia';
import { DiskUpkeep } from './mediaCache/upkeep/DiskUpkeep';
import { Purge } from './mediaCache/upkeep/Purge';
import { swapFile } from './mediaCache/upkeep/swapFile';
import { UnplayableFiles } from './mediaCache/upkeep/UnplayableFiles';

export type * from './mediaCache/downloadEvents';

const log = getLogger('media-cache');

/**
 * One verified file per media on the device, so that the screen plays without a network. This is the door for the rest
 * of the player; what it does lies in the rooms of `mediaCache/`.
 */
export class MediaCacheService {
  private readonly layoutPictures: LayoutPictures;
  private readonly unplayableFiles: UnplayableFiles;
  private readonly playlist: PlaylistDownloads;
  private readonly upkeep: DiskUpkeep;
  private readonly purge: Purge;

  constructor(private readonly rooms = makeRooms()) {
    this.layoutPictures = new LayoutPictures(rooms);
    this.unplayableFiles = new UnplayableFiles(rooms);
    this.playlist = new PlaylistDownloads(rooms);
    this.upkeep = new DiskUpkeep(rooms);
    this.purge = new Purge(rooms, this.playlist);
    void this.upkeep.initializeCache();
  }

  // The playlist

  /** See `PlaylistDownloads`. */
  ensureAllDownloaded(
    medias: readonly Media[],
    onProgress?: (medias: Media[]) => void,
    currentIndex?: number,
  ): Promise<Media[]> {
    return this.playlist.ensureAllDownloaded(medias, onProgress, currentIndex);
  }

  /** See `compareMediaLists`. */
  compareAndProcessMediaList(medias: readonly Media[], former: readonly Media[] = []) {
    return compareMediaLists(medias, former, this.rooms.directory);
  }

  /** The playlist as it was last stored with its files. */
  async getCachedMediaList(): Promise<Media[]> {
    return [...((await this.rooms.storedList.read()) ?? [])];
  }

  saveCachedMediaList(medias: readonly Media[]): Promise<void> {
    return this.rooms.storedList.save(medias);
  }

  // One media

  /** See `Downloader`. */
  downloadMedia(media: Media, options?: { isForced?: boolean }): Promise<Media> {
    return this.rooms.downloader.downloadMedia(media, options);
  }

  /** Of what `downloadMedia` rejects with. */
  classifyError(error: unknown): DownloadErrorKind {
    return classifyDownloadError(error);
  }

  /** For when our server answers again: a bad line or a portal may be all that was wrong. */
  clearPermanentFailures(): void {
    this.rooms.retryTracker.forgive();
  }

  isDownloadInProgress(mediaId: string): boolean {
    return this.rooms.running.isRunning(mediaId);
  }

  /** By its record. */
  isMediaReady(media: Media): boolean {
    return isOnDisk(media) && !this.isDownloadInProgress(media.id);
  }

  /** By its file as well. Never rejects. */
  async isMediaReadyAsync(media: Media): Promise<boolean> {
    return this.isMediaReady(media) && this.rooms.directory.holds(media.localPath ?? '');
  }

  getLocalPathForUrl(url: string): Promise<string | null> {
    return this.rooms.cachedFiles.findByUrl(url);
  }

  /** For players: the file is gone, or it couldn't be opened. Gives the media as it is afterwards; never rejects. */
  reportUnplayableFile(media: Media): Promise<Media> {
    return this.unplayableFiles.report(media);
  }

  /** For who plays a list: the file of an item has turned out to be gone, or is back. Returns the way to leave. */
  onFileCorrected(listener: (media: Media) => void): () => void {
    return this.rooms.correctionListeners.add(listener);
  }

  /** The file isn't deleted while it is on the screen. */
  markFileInUse(path: string): void {
    this.rooms.filesInUse.add(path);
    log.debug('Arquivo marcado como em uso', { file: basename(path) });
  }

  unmarkFileInUse(path: string): void {
    this.rooms.filesInUse.delete(path);
    log.debug('Arquivo desmarcado de uso', { file: basename(path) });
  }

  isFileInUse(path: string): boolean {
    return this.rooms.isFileInUse(path);
  }

  /** See `deleteMedia`. */
  deleteMedia(media: Media): Promise<void> {
    return deleteMedia(this.rooms, media);
  }

  /** See `swapFile`. */
  invalidateMediaCache(mediaId: string, newUrl?: string): Promise<boolean> {
    return swapFile(this.rooms, mediaId, newUrl);
  }

  // Layouts

  /** See `LayoutPictures`. */
  ensureImageCached(url: string, options?: { isDamaged?: boolean }): Promise<string | null> {
    return this.layoutPictures.ensureImageCached(url, options);
  }

  prefetchImages(urls: readonly string[]): Promise<number> {
    return this.layoutPictures.prefetchImages(urls);
  }

  // The cache as a whole

  setDownloadsEnabled(enabled: boolean): void {
    const { session } = this.rooms;
    if (enabled === session.downloadsEnabled) return;
    session.downloadsEnabled = enabled;
    log.info(enabled ? 'Downloads reabilitados' : 'Downloads desabilitados');
  }

  getDownloadsEnabled(): boolean {
    return this.rooms.session.downloadsEnabled;
  }

  getCacheDirectory(): string {
    return this.rooms.directory.path;
  }

  /** In bytes. */
  getCacheSize(): Promise<number> {
    return this.rooms.directory.totalSize();
  }

  async getDownloadedMediaStatusList(): Promise<DownloadedMediaStatus[]> {
    const stored = await this.getCachedMediaList();
    const candidates = stored.filter(isOnDisk);
    const statuses = await Promise.all(candidates.map((media) => this.statusOf(media)));
    const found = statuses.filter((status) => status !== null);
    log.info('getDownloadedMediaStatusList: lista preparada', {
      stored: stored.length,
      found: found.length,
      skipped: candidates.length - found.length,
    });
    return found;
  }

  /** Corrects what an item says about its file. */
  reconcileMediaState(media: Media): Promise<Media> {
    return this.upkeep.reconcileMediaState(media);
  }

  reconcileAllMediaStates(medias: readonly Media[]): Promise<Media[]> {
    return this.upkeep.reconcileAllMediaStates(medias);
  }

  reconcileAllMediasOnDisk(signal?: AbortSignal) {
    return this.upkeep.reconcileAllMediasOnDisk(signal);
  }

  verifyAllMediaIntegrity() {
    return this.upkeep.verifyAllMediaIntegrity();
  }

  /** See `clearOldCache`. */
  clearOldCache(): Promise<void> {
    return clearOldCache(this.rooms);
  }

  /** Leaves nothing behind for the next owner of the screen. */
  clearAll(): Promise<void> {
    return this.purge.clearAll();
  }

  /** Before a reload of the player's logic. */
  shutdown(): void {
    this.purge.shutdown();
  }

  // Each of these takes the one listener to an event of a download.

  setDownloadStartedCallback(callback: (event: DownloadStartedEvent) => void): void {
    this.rooms.events.onDownloadStartedCallback = callback;
  }

  setDownloadCompletedCallback(callback: (event: DownloadCompletedEvent) => void): void {
    this.rooms.events.onDownloadCompletedCallback = callback;
  }

  setDownloadFailedCallback(callback: (event: DownloadFailedEvent) => void): void {
    this.rooms.events.onDownloadFailedCallback = callback;
  }

  /** Null when its file isn't there. */
  private async statusOf(media: Media): Promise<DownloadedMediaStatus | null> {
    const { id, localPath = '', fileSize, downloadedAt } = media;
    const size = await this.rooms.directory.sizeOf(localPath).catch(() => 0);
    if (size === 0) return null;
    return {
      media_id: id,
      status: 'downloaded',
      file_size: fileSize || size,
      ...(downloadedAt && { downloaded_at: downloadedAt }),
    };
  }
}

export const mediaCacheService = new MediaCacheService();
