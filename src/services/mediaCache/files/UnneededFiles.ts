import { errorText } from '../../../lib/errorText';
import { basename } from '../../../lib/paths';
import type { Files } from '../../../platform';
import { getLogger } from '../../logging/getLogger';
import { canBeFetched, hasRightFile } from '../../media/downloadState';
import type { Media } from '../../media/Media';
import { filterPreScheduleValid, isMediaExpired, isOnDisk } from '../../media/playability';
import { getCurrentTime } from '../../serverClock';
import type { StoredMediaList } from '../StoredMediaList';
import type { Transfers } from '../download/Transfers';
import { type CacheDirectory, isPart } from './CacheDirectory';
import { deleteFiles } from './deleteFiles';
import type { KeptPictures } from './KeptPictures';

const log = getLogger('media-cache');

interface Deletion {
  isSpaceShort?: boolean;
  only?: ReadonlySet<string>;
  atLeastBytes?: number;
}

/** The files that no list and no layout names, and that aren't on the screen. */
export class UnneededFiles {
  private readonly held = new Set<readonly Media[]>();

  constructor(
    private readonly files: Files,
    private readonly directory: CacheDirectory,
    private readonly storedList: StoredMediaList,
    private readonly keptPictures: KeptPictures,
    private readonly isFileInUse: (path: string) => boolean,
    private readonly transfers: Pick<Transfers, 'isFetching'>,
  ) {}

  /**
   * Spares the files of a list that isn't stored yet, such as the one that is being downloaded. Items may be replaced
   * in it meanwhile. Returns the release.
   */
  hold(medias: readonly Media[]): () => void {
    this.held.add(medias);
    return () => void this.held.delete(medias);
  }

  /**
   * The number of deleted files. None go while it can't be told which are needed, and none while files of the playlist
   * are missing, unless space is short: the former playlist goes on until then. `only` names those that may go. None go
   * if all together have less than `atLeastBytes`. Never rejects.
   */
  async delete({ isSpaceShort = false, only, atLeastBytes = 0 }: Deletion = {}): Promise<number> {
    try {
      const unneeded = (await this.find(isSpaceShort)).filter((name) => only?.has(name) ?? true);
      if (atLeastBytes > 0 && (await this.sizeOf(unneeded)) < atLeastBytes) return 0;
      const errors = await deleteFiles(this.files, this.directory.path, unneeded);
      if (errors.length > 0) {
        log.warn('Errors deleting orphan files', {
          errorCount: errors.length,
          totalFiles: unneeded.length,
          samples: errors.slice(0, 3),
        });
      }
      const kept = new Set(errors.map(({ file }) => file));
      const deleted = unneeded.filter((name) => !kept.has(name));
      if (deleted.length > 0) {
        log.info('Mídia deletada', { count: deleted.length, files: deleted.slice(0, 10) });
      }
      return deleted.length;
    } catch (error) {
      log.warn('Falha ao procurar arquivos órfãos', { error: errorText(error) });
      return 0;
    }
  }

  /** Whether it is the first of those that are to come. All together may be more than the disk holds. */
  isNextToCome({ id }: Media): boolean {
    const isMissing = (media: Media) => canBeFetched(media) && !hasRightFile(media);
    return [...this.held].flat().find(isMissing)?.id === id;
  }

  private async sizeOf(names: readonly string[]): Promise<number> {
    const sizes = await Promise.all(names.map((name) => this.directory.sizeOf(this.directory.path + name)));
    return sizes.reduce((sum, size) => sum + size, 0);
  }

  private async find(isSpaceShort: boolean): Promise<string[]> {
    // Before the lists: a file that comes later is none of those looked at.
    const names = await this.directory.names();
    const keptPictures = await this.keptPictures.names();
    const stored = await this.storedList.read();
    if (!stored || !(isSpaceShort || isComplete(stored))) return [];
    const needed = new Set<string>();
    for (const media of [stored, ...this.held].flat()) {
      // What isn't shown any more must not keep out what is.
      if (isSpaceShort && (media.isActive === false || isMediaExpired(media))) continue;
      const { localPath, url } = media;
      if (localPath) needed.add(basename(localPath));
      if (!url) continue;
      // Also a file that its item doesn't know of yet.
      const hash = await this.directory.hashUrl(url);
      needed.add(hash);
      // Another address may have given the whole after a beginning had come from the first one.
      if (!isSpaceShort && !hasRightFile(media)) {
        needed.add(basename(this.directory.partFor(hash, media) ?? ''));
      }
    }
    return names.filter(
      (name) =>
        !name.startsWith('.') &&
        !name.endsWith('.tmp') &&
        !needed.has(name) &&
        // The beginning of another version is of no use.
        (isPart(name)
          ? !this.transfers.isFetching(this.directory.path + name)
          : !needed.has(this.directory.hashIn(name))) &&
        !keptPictures.has(name) &&
        !this.isFileInUse(this.directory.path + name),
    );
  }
}

const isComplete = (medias: readonly Media[]): boolean =>
  filterPreScheduleValid(medias, getCurrentTime()).every((media) => isOnDisk(media) || !canBeFetched(media));
