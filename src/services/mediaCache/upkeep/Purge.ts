/*
 * Clears the cache for a change of owner, or quiets it before a reload. Both ways start a new
 * session and drop the playlist's runs, the marks of files in use and the retries. Only clearAll
 * goes on to wait for the transfers and to remove files, URL index and stored records; shutdown
 * turns the downloads off instead.
 */
import { guarded } from '../../../lib/guarded';
import { SingleFlight } from '../../../lib/SingleFlight';
import { getLogger } from '../../logging/getLogger';
import { deleteFiles } from '../files/deleteFiles';
import type { PlaylistDownloads } from '../playlist/PlaylistDownloads';
import type { CacheRooms } from '../rooms';

const log = getLogger('media-cache');

/** Ends what the cache does for the present owner, or for this run of the player's logic. */
export class Purge {
  private readonly clearing = new SingleFlight<void>();

  constructor(
    private readonly rooms: CacheRooms,
    private readonly playlist: Pick<PlaylistDownloads, 'forgetRuns'>,
  ) {}

  /** Leaves nothing behind for the next owner of the screen, also not of what is on its way. Never rejects. */
  clearAll(): Promise<void> {
    return this.clearing.run(async () => {
      const { session, transfers, urlIndex, storedList, httpCacheStore, keptPictures } = this.rooms;
      // Stays set for the whole wipe; the finally below resets it even when a step throws.
      session.clearingAll = true;
      log.info('UNPAIR_PURGE início - limpando cache completo');
      try {
        this.forgetSession();
        // The new session has to come first and the deletions after, so that nothing still being
        // written outlives them.
        await transfers.ended();
        urlIndex.clear();
        // Guards each record by itself, so one that can't be cleared leaves the others their turn
        // and gets its own warning.
        const forget = (record: { clear(): Promise<void> }) =>
          guarded(log.warn, 'Falha ao remover registros em clearAll', () => record.clear());
        await Promise.all([
          guarded(log.warn, 'Falha geral ao listar diretório em clearAll', () => this.deleteFiles()),
          ...[storedList, httpCacheStore, keptPictures].map(forget),
        ]);
        log.info('UNPAIR_PURGE concluído (estado limpo)');
      } finally {
        session.clearingAll = false;
      }
    });
  }

  /** Before a reload of the player's logic: no file is deleted. */
  shutdown(): void {
    log.info('🔄 Shutdown initiated for OTA cleanup');
    this.rooms.session.downloadsEnabled = false;
    this.forgetSession();
    log.info('✅ Shutdown complete - ready for OTA reload');
  }

  private async deleteFiles(): Promise<void> {
    const { directory, device } = this.rooms;
    const names = await directory.names();
    const errors = await deleteFiles(device.files, directory.path, names);
    // One error stands for one file: 10 names with 2 errors are logged as deleted 8.
    const errorCount = errors.length;
    if (errorCount > 0) {
      log.warn('Erros ao deletar arquivos durante clearAll', {
        errorCount,
        totalFiles: names.length,
        samples: errors.slice(0, 3),
      });
    }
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
