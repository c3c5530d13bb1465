import { errorText } from '../../../lib/errorText';
import { getLogger } from '../../logging/getLogger';
import { withFilesOf } from '../../media/downloadState';
import type { Media } from '../../media/Media';
import { computeSignature } from '../../media/signatures';
import type { CacheRooms, PlaylistRoom } from '../rooms';
import { PlaylistRun } from './PlaylistRun';

const log = getLogger('media-cache');

/** The files of whole playlists. Callers with the same items share one run, each with its own order and titles. */
export class PlaylistDownloads implements PlaylistRoom {
  /** A newer playlist takes the place of the former one. */
  private latest: { signature: string; run: PlaylistRun } | null = null;

  constructor(private readonly rooms: CacheRooms) {}

  async ensureAllDownloaded(
    medias: readonly Media[],
    onProgress?: (medias: Media[]) => void,
    currentIndex = 0,
  ): Promise<Media[]> {
    const { session, unneeded } = this.rooms;
    if (medias.length === 0) {
      this.forgetRuns();
      await unneeded.delete();
      return [];
    }
    if (!session.allowsDownloads) {
      const { downloadsEnabled, isPurging } = session;
      log.warn('ensureAllDownloaded bloqueado (downloads desabilitados ou purge em andamento)', {
        downloadsEnabled,
        isPurging,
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

  forgetRuns(): void {
    this.latest?.run.retire();
    this.latest = null;
  }

  private runFor(medias: readonly Media[], currentIndex: number): PlaylistRun {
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
