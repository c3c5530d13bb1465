import { errorText } from '../../../lib/errorText';
import { getLogger } from '../../logging/getLogger';
import { withFilesOf } from '../../media/downloadState';
import type { Media } from '../../media/Media';
import { computeSignature } from '../../media/signatures';
import type { CacheRooms } from '../rooms';
import { PlaylistRun } from './PlaylistRun';

const log = getLogger('media-cache');

/** The files of whole playlists. Callers with the same items share one run, each with its own order and titles. */
export class PlaylistDownloads {
  /** A newer playlist takes the place of the former one. */
  private latest: { signature: string; run: PlaylistRun } | null = null;

  constructor(private readonly rooms: CacheRooms) {}

  /**
   * The list with what is known of its files. Never rejects. `onProgress` hears of it each time that some have come,
   * the most urgent first: `currentIndex` is the place of the item on the screen, if any. The newest list has the line
   * for itself: downloads that only a former one needs end.
   */
  async ensureAllDownloaded(
    medias: readonly Media[],
    onProgress?: (medias: Media[]) => void,
    currentIndex?: number,
  ): Promise<Media[]> {
    const { session, unneeded } = this.rooms;
    if (medias.length === 0) {
      this.forgetRuns();
      await unneeded.delete();
      return [];
    }
    if (!session.allowsDownloads) {
      const { downloadsEnabled, clearingAll } = session;
      log.warn('ensureAllDownloaded bloqueado (downloads desabilitados ou purge em andamento)', {
        downloadsEnabled,
        clearingAll,
      });
      return [...medias];
    }
    try {
      const run = this.runFor(medias, currentIndex);
      // The run knows the files; how the list looks is this caller's.
      const withFiles = (known: readonly Media[]) => [...withFilesOf(medias, known)];
      if (onProgress) run.follow((known) => onProgress(withFiles(known)));
      return withFiles(await run.result);
    } catch (error) {
      log.error('Erro em ensureAllDownloaded', { error: errorText(error) });
      return [...medias];
    }
  }

  /** What runs begins, writes and tells nothing any more. */
  forgetRuns(): void {
    this.latest?.run.retire();
    this.latest = null;
  }

  private runFor(medias: readonly Media[], currentIndex: number | undefined): PlaylistRun {
    const signature = computeSignature(medias);
    if (this.latest?.signature === signature && this.latest.run.isShareable) {
      log.debug('ensureAllDownloaded já em andamento - reutilizando');
      return this.latest.run;
    }
    log.info('Verificando mídias para download coordenado', { count: medias.length });
    this.forgetRuns();
    const run = new PlaylistRun(this.rooms, medias, currentIndex);
    this.latest = { signature, run };
    return run;
  }
}
