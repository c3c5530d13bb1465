import { errorText } from '../../../lib/errorText';
import { guarded } from '../../../lib/guarded';
import { basename } from '../../../lib/paths';
import { getLogger } from '../../logging/getLogger';
import { withoutFile } from '../../media/downloadState';
import type { Media } from '../../media/Media';
import { isOnDisk } from '../../media/playability';
import type { CacheRooms, DiskUpkeepRoom } from '../rooms';

const log = getLogger('media-cache');

/** Brings the records and the disk back into agreement after a start of any kind. */
export class DiskUpkeep implements DiskUpkeepRoom {
  constructor(private readonly rooms: CacheRooms) {}

  async initializeCache(): Promise<void> {
    const { directory, httpCacheStore } = this.rooms;
    await guarded(log.error, 'Erro ao inicializar cache', () => directory.ensureReady());
    await httpCacheStore.load();
    await guarded(log.warn, 'Boot index populate error', () => this.indexFiles());
    await guarded(log.warn, 'Cleanup órfãos falhou silenciosamente', () => this.deleteLeftOvers());
  }

  async reconcileMediaState(media: Media): Promise<Media> {
    const { directory, cachedFiles } = this.rooms;
    const { id, url, type, localPath } = media;
    if (isOnDisk(media)) {
      if (await directory.holds(localPath ?? '')) return media;
      log.warn('Reconciliação: arquivo marcado como baixado não existe', { id: id.slice(0, 8) });
      return withoutFile(media);
    }
    if (!url) return media;
    // Lost power may have kept the record of a whole file from being written.
    const path = directory.fileFor(await directory.hashUrl(url), url, type);
    const size = await directory.sizeOf(path).catch(() => 0);
    if (size === 0) return media;
    log.info('Reconciliação reversa: arquivo existe no disco mas store stale', { id: id.slice(0, 8) });
    return cachedFiles.adopt(media, path, size);
  }

  async reconcileAllMediasOnDisk(signal?: AbortSignal) {
    const counts = { cleanedOrphans: 0, markedForRedownload: 0, totalFilesChecked: 0 };
    try {
      const { directory, storedList, unneeded } = this.rooms;
      log.info('Starting disk reconciliation');
      const names = new Set(await directory.names());
      counts.totalFilesChecked = names.size;
      if (signal?.aborted) return counts;
      counts.cleanedOrphans = await unneeded.delete();
      if (signal?.aborted) return counts;
      await storedList.change((medias) =>
        medias.map((media) => {
          if (!isOnDisk(media) || names.has(basename(media.localPath ?? ''))) return media;
          counts.markedForRedownload += 1;
          return withoutFile(media);
        }),
      );
      log.info('Disk reconciliation complete', counts);
    } catch (error) {
      log.error('Disk reconciliation failed', { error: errorText(error) });
    }
    return counts;
  }

  /** The stored list comes last: what it says of a file holds. */
  private async indexFiles(): Promise<void> {
    const { directory, urlIndex, storedList, cachedFiles } = this.rooms;
    const files = (await directory.names()).filter((name) => !isLeftOver(name));
    for (const name of files) urlIndex.setByHash(name.replace(/(?<=.)\..*$/, ''), directory.path + name);
    await cachedFiles.index((await storedList.read()) ?? []);
    log.info('Boot index populate completed', {
      fromDisk: files.length,
      urlPathIndexSize: urlIndex.hashSize,
      pathnameIndexSize: urlIndex.pathnameSize,
    });
  }

  private async deleteLeftOvers(): Promise<void> {
    const { directory, transfers, device } = this.rooms;
    const leftOvers = (await directory.names()).filter((name) => isLeftOver(name) && !transfers.owns(name));
    await Promise.allSettled(leftOvers.map((name) => device.files.delete(directory.path + name)));
    if (leftOvers.length > 0) {
      log.info('Boot cleanup: removed temp files', { cleanedCount: leftOvers.length });
    }
  }
}

const isLeftOver = (name: string): boolean => /\.(tmp|partial)$/.test(name);
