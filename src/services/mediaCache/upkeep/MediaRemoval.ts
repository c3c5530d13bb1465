/*
 * Replaces the file of one stored media, or wipes all that the cache holds. A replacement
 * downloads first, then writes the new file state into the stored list, and deletes unneeded files
 * last. The wipe starts a new session, waits for the transfers to end and then clears files and
 * records side by side. A shutdown starts a new session too, but leaves files and records where
 * they are.
 */
import { errorText } from '../../../lib/errorText';
import { SingleFlight } from '../../../lib/SingleFlight';
import { getLogger } from '../../logging/getLogger';
import { withFileOf } from '../../media/downloadState';
import type { CacheRooms, MediaRemovalRoom, PlaylistRoom } from '../rooms';

const log = getLogger('media-cache');

/** Replaces single files, and empties the cache. */
export class MediaRemoval implements MediaRemovalRoom {
  private readonly purge = new SingleFlight<void>();

  constructor(
    private readonly rooms: CacheRooms,
    private readonly playlist: PlaylistRoom,
  ) {}

  async invalidateMediaCache(mediaId: string, newUrl?: string): Promise<boolean> {
    log.info('Invalidando cache de mídia específica', { mediaId });
    const { storedList, downloader, unneeded } = this.rooms;
    try {
      const media = (await storedList.read())?.find(({ id }) => id === mediaId);
      if (!media) {
        log.warn('Mídia não encontrada no cache para invalidação', { mediaId });
        return false;
      }
      // An empty newUrl counts as none, so '' falls back to the stored URL.
      const url = newUrl || media.url;
      if (!url) {
        log.warn('SafeSwap: URL indisponível, mantendo arquivo atual e abortando invalidação', { mediaId });
        return false;
      }
      const replaced = await downloader.downloadMedia({ ...media, url }, { isForced: true });
      if (!replaced.isDownloaded) return false;
      // Maps the list handed in here, since the entry read before the download may be out of date
      // by now.
      await storedList.change((medias) =>
        medias.map((each) => (each.id === mediaId ? { ...withFileOf(each, replaced), url } : each)),
      );
      await unneeded.delete();
      log.info('SafeSwap concluído com sucesso', { mediaId });
      return true;
    } catch (error) {
      log.error('SafeSwap falhou - preservando arquivo atual', { mediaId, error: errorText(error) });
      return false;
    }
  }

  clearAll(): Promise<void> {
    return this.purge.run(async () => {
      const { session, transfers, urlIndex, storedList, httpCacheStore, layoutImages } = this.rooms;
      session.isPurging = true;
      log.info('UNPAIR_PURGE início - limpando cache completo');
      try {
        this.forgetSession();
        // Before any file goes, or a transfer that ends late could put one back after the wipe.
        await transfers.ended();
        urlIndex.clear();
        // A part that fails neither stops the others nor makes clearAll reject.
        await Promise.allSettled([
          this.deleteFiles(),
          storedList.clear(),
          httpCacheStore.clear(),
          layoutImages.clear(),
        ]);
        log.info('UNPAIR_PURGE concluído (estado limpo)');
      } finally {
        session.isPurging = false;
      }
    });
  }

  shutdown(): void {
    this.rooms.session.downloadsEnabled = false;
    this.forgetSession();
    log.info('✅ Shutdown complete - ready for OTA reload');
  }

  private async deleteFiles(): Promise<void> {
    const { directory, device } = this.rooms;
    const names = await directory.names();
    const deletions = await Promise.allSettled(
      names.map((name) => device.files.delete(directory.path + name)),
    );
    // With 5 names and 1 rejected deletion, the log says deleted 4, errorCount 1.
    const errorCount = deletions.filter(({ status }) => status === 'rejected').length;
    log.info('UNPAIR_PURGE arquivos removidos', { deleted: names.length - errorCount, errorCount });
  }

  private forgetSession(): void {
    const { session, filesInUse, retryTracker } = this.rooms;
    session.startNew();
    this.playlist.forgetRuns();
    filesInUse.clear();
    retryTracker.clearAll();
  }
}
