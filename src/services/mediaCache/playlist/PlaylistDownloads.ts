import { errorText } from '../../../lib/errorText';
import { getLogger } from '../../logging/getLogger';
import { withFilesOf } from '../../media/downloadState';
import type { Media } from '../../media/Media';
import { computeSignature } from '../../media/signatures';
import type { CacheRooms, PlaylistRoom } from '../rooms';
import { PlaylistRun } from './PlaylistRun';

const log = getLogger('media-cache');

const MAX_SHARED_RUNS = 50;

/** The files of whole playlists. Callers with the same items share one run, each with its own order and titles. */
export class PlaylistDownloads implements PlaylistRoom {
  private readonly runs = new Map<string, PlaylistRun>();

  constructor(private readonly rooms: CacheRooms) {}

  async ensureAllDownloaded(
    medias: readonly Media[],
    onProgress?: (medias: Media[]) => void,
    currentIndex = 0,
  ): Promise<Media[]> {
    const { session, unneeded } = this.rooms;
    if (medias.length === 0) {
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
    this.runs.clear();
  }

  private runFor(medias: readonly Media[], currentIndex: number): PlaylistRun {
    const signature = computeSignature(medias);
    const running = this.runs.get(signature);
    if (running && !running.isStalled) {
      log.debug('ensureAllDownloaded já em andamento - reutilizando', { running: this.runs.size });
      return running;
    }
    log.info('Verificando mídias para download coordenado', { count: medias.length });
    const run = new PlaylistRun(this.rooms, medias, currentIndex);
    const [oldest] = this.runs.keys();
    if (oldest !== undefined && this.runs.size >= MAX_SHARED_RUNS) this.runs.delete(oldest);
    this.runs.set(signature, run);
    const forget = () => {
      if (this.runs.get(signature) === run) this.runs.delete(signature);
    };
    run.result.then(forget, forget);
    return run;
  }
}
