import { errorText } from '../../../lib/errorText';
import { failAfter } from '../../../lib/failAfter';
import { guarded } from '../../../lib/guarded';
import { basename } from '../../../lib/paths';
import { getLogger } from '../../logging/getLogger';
import { withoutFile } from '../../media/downloadState';
import type { Media } from '../../media/Media';
import { isOnDisk } from '../../media/playability';
import { isPart } from '../files/CacheDirectory';
import { deleteFiles } from '../files/deleteFiles';
import type { CacheRooms } from '../rooms';
import { migrateInvalidTypes } from './migrateInvalidTypes';

const log = getLogger('media-cache');

const LOOK_LIMIT_MS = 5_000;
const SIZE_TOLERANCE = 0.01;

/** Brings the records and the disk back into agreement after a start of any kind. Nothing here rejects. */
export class DiskUpkeep {
  constructor(private readonly rooms: CacheRooms) {}

  async initializeCache(): Promise<void> {
    const { directory, httpCacheStore, keptPictures, device } = this.rooms;
    await guarded(log.error, 'Erro ao inicializar cache', () => directory.ensureCacheDirReady());
    await httpCacheStore.load();
    // Before files come that no page needs.
    await guarded(log.warn, 'Registro de imagens de layout não lido', () => keptPictures.names());
    await guarded(log.warn, 'Boot index populate error', () => this.prePopulateIndexesOnBoot());
    await guarded(log.warn, 'Cleanup órfãos falhou silenciosamente', () => this.cleanupOrphanedFilesOnBoot());
    await migrateInvalidTypes(device.storage);
  }

  /** Corrects what an item says about its file. */
  async reconcileMediaState(media: Media): Promise<Media> {
    const { directory, cachedFiles } = this.rooms;
    const { url, type } = media;
    if (isOnDisk(media)) return (await this.isFileThere(media)) ? media : withoutFile(media);
    if (!url) return media;
    // Lost power may have kept the record of a whole file from being written.
    for (const hash of await directory.hashesOf(url)) {
      const path = directory.fileFor(hash, url, type);
      const size = await guarded(log.error, 'Erro na reconciliação reversa', () => directory.sizeOf(path));
      if (!size) continue;
      log.info('Reconciliação reversa: arquivo existe no disco mas store stale', describe(media.id, path));
      return cachedFiles.adopt(media, path, size);
    }
    return media;
  }

  reconcileAllMediaStates(medias: readonly Media[]): Promise<Media[]> {
    return Promise.all(medias.map((media) => this.reconcileMediaState(media)));
  }

  /** After an update: what isn't needed goes, and what is missing will be fetched. */
  async reconcileAllMediasOnDisk(signal?: AbortSignal) {
    const counts = { cleanedOrphans: 0, markedForRedownload: 0, totalFilesChecked: 0 };
    const isAborted = (when: string) => {
      if (signal?.aborted) log.warn(`Disk reconciliation aborted ${when}`);
      return signal?.aborted === true;
    };
    try {
      const { directory, storedList, unneeded } = this.rooms;
      if (isAborted('before start')) return counts;
      log.info('Starting disk reconciliation');
      counts.totalFilesChecked = (await directory.names()).length;
      if (isAborted('during orphan cleanup')) return counts;
      counts.cleanedOrphans = await unneeded.delete();
      if (isAborted('during missing files check')) return counts;
      const stored = (await storedList.read()) ?? [];
      const missing = await this.findMissing(stored);
      if (isAborted('during media reconciliation')) return counts;
      await this.forgetFiles(missing);
      counts.markedForRedownload = stored.filter(({ localPath }) => missing.has(localPath)).length;
      log.info('Disk reconciliation complete', { ...counts, stored: stored.length });
    } catch (error) {
      log.error('Disk reconciliation failed', { error: errorText(error) });
    }
    return counts;
  }

  /** Holds the files of the stored list against their records; those that are gone will be fetched. */
  async verifyAllMediaIntegrity() {
    const counts = { totalChecked: 0, corruptedFound: 0, integrityPassed: 0 };
    try {
      log.debug('Starting integrity verification');
      const gone = new Set<string | undefined>();
      for (const media of ((await this.rooms.storedList.read()) ?? []).filter(isOnDisk)) {
        const { id, localPath = '', fileSize } = media;
        const size = await guarded(log.warn, 'Integrity check error for media', () =>
          this.rooms.directory.sizeOf(localPath),
        );
        const isWhole = size && (!fileSize || Math.abs(size - fileSize) <= fileSize * SIZE_TOLERANCE);
        counts.totalChecked += 1;
        counts[isWhole ? 'integrityPassed' : 'corruptedFound'] += 1;
        if (size === 0) gone.add(localPath);
        else if (size !== undefined && !isWhole) {
          log.warn('File size mismatch detected', { id: id.slice(0, 8), expected: fileSize, actual: size });
        }
      }
      await this.forgetFiles(gone);
      log.info('Integrity verification complete', counts);
    } catch (error) {
      log.error('Integrity verification failed', { error: errorText(error) });
    }
    return counts;
  }

  private async forgetFiles(paths: ReadonlySet<string | undefined>): Promise<void> {
    await this.rooms.storedList.change((medias) =>
      medias.map((media) => (paths.has(media.localPath) ? withoutFile(media) : media)),
    );
  }

  private async isFileThere({ id, localPath = '' }: Media): Promise<boolean> {
    const file = describe(id, localPath);
    try {
      const look = this.rooms.directory.sizeOf(localPath);
      const size = await failAfter(look, LOOK_LIMIT_MS, () => timeUp('reconcileMediaState-verify'));
      if (size === 0) log.warn('Reconciliação: arquivo marcado como baixado não existe', file);
      return size > 0;
    } catch (error) {
      log.error('Erro na reconciliação de estado (verify)', { ...file, error: errorText(error) });
      // A busy disk has lost nothing, and whoever plays a file that is gone notices it.
      return true;
    }
  }

  /** The paths of files that are gone, or that lost power has left empty. Rejects when the disk doesn't answer. */
  private async findMissing(medias: readonly Media[]): Promise<Set<string | undefined>> {
    const paths = medias.filter(isOnDisk).map(({ localPath = '' }) => localPath);
    const sizes = await Promise.all(paths.map((path) => this.rooms.directory.sizeOf(path)));
    return new Set(paths.filter((_, index) => sizes[index] === 0));
  }

  /** The stored list comes last: what it says of a file holds. */
  private async prePopulateIndexesOnBoot(): Promise<void> {
    const { urlIndex, storedList, cachedFiles } = this.rooms;
    const fromDisk = await this.rebuildUrlIndexFromDisk();
    const fromList = cachedFiles.ensureUrlIndex((await storedList.read()) ?? []);
    log.info('Boot index populate completed', {
      fromDisk,
      fromList,
      urlPathIndexSize: urlIndex.hashSize,
      pathnameIndexSize: urlIndex.pathnameSize,
    });
  }

  private async rebuildUrlIndexFromDisk(): Promise<number> {
    const { directory, urlIndex } = this.rooms;
    const names = (await directory.names()).filter((name) => !isLeftOver(name) && !isPart(name));
    for (const name of names) urlIndex.setByHash(directory.hashIn(name), directory.path + name);
    if (names.length > 0) log.info('urlIndex reconstruído do DISCO (SSoT)', { count: names.length });
    return names.length;
  }

  private async cleanupOrphanedFilesOnBoot(): Promise<void> {
    const { directory, transfers, device } = this.rooms;
    const leftOvers = (await directory.names()).filter((name) => isLeftOver(name) && !transfers.owns(name));
    const kept = await deleteFiles(device.files, directory.path, leftOvers);
    const cleanedCount = leftOvers.length - kept.length;
    if (cleanedCount > 0) log.info('Boot cleanup: removed temp files', { cleanedCount });
  }
}

const timeUp = (label: string) => new Error(`I/O timeout: ${label} (${LOOK_LIMIT_MS}ms)`);

const isLeftOver = (name: string): boolean => name.endsWith('.tmp');

const describe = (id: string, path: string) => ({ id: id.slice(0, 8), file: basename(path) });
