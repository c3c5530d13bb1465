import { basename } from '../../../lib/paths';
import { Listeners } from '../../../lib/Listeners';
import { Stopwatch } from '../../../lib/Stopwatch';
import { getLogger } from '../../logging/getLogger';
import {
  canBeFetched,
  downloadUrlChanged,
  hasRightFile,
  withFilesOf,
  withoutFile,
} from '../../media/downloadState';
import type { Media } from '../../media/Media';
import { isOnDisk } from '../../media/playability';
import { getCurrentTime } from '../../serverClock';
import type { CacheRooms } from '../rooms';
import { recommendedConcurrency } from './downloadConcurrency';
import { inDownloadOrder } from './downloadOrder';
import { DownloadQueue } from './DownloadQueue';

const log = getLogger('media-cache');

const PROGRESS_PAUSE_MS = 150;
/** Each write holds the whole list, and the files of those lost by a power cut are found again by their names. */
const STORE_PAUSE_MS = 5_000;
const STALLED_AFTER_MS = 600_000;

/** Brings the files of one playlist to the disk, for everybody who asks for that playlist meanwhile. */
export class PlaylistRun {
  readonly result: Promise<Media[]>;
  private readonly working: Media[];
  private readonly positions: ReadonlyMap<string, number>;
  private readonly listeners = new Listeners<[medias: Media[]]>();
  private readonly lastProgress = new Stopwatch();
  private readonly lastStore = new Stopwatch();
  private readonly signal: AbortSignal;
  private notice: ReturnType<typeof setTimeout> | null = null;
  private hasEnded = false;

  constructor(
    private readonly rooms: CacheRooms,
    medias: readonly Media[],
    private readonly currentIndex?: number,
  ) {
    this.working = [...medias];
    this.positions = new Map(medias.map(({ id }, index) => [id, index]));
    this.signal = rooms.session.signal;
    this.lastProgress.start();
    this.lastStore.start();
    this.result = this.run();
  }

  /** Whether it is of use to who asks for its playlist now. */
  get isShareable(): boolean {
    return !this.isOver && this.lastProgress.isWithin(STALLED_AFTER_MS);
  }

  /** Another playlist is wanted now: this run begins, writes and tells nothing any more. */
  retire(): void {
    this.hasEnded = true;
  }

  /** Hears of the list each time that files have come. */
  follow(listener: (medias: Media[]) => void): void {
    this.listeners.add(listener);
  }

  private get isOver(): boolean {
    return this.hasEnded || this.signal.aborted;
  }

  private async run(): Promise<Media[]> {
    const release = this.rooms.unneeded.hold(this.working);
    try {
      const reused = await this.takeWhatIsThere();
      await this.clearTheLine();
      const wanted = await this.findMissing();
      if (wanted.length > 0) await this.download(wanted);
      if (!this.isOver) {
        await this.store();
        await this.rooms.unneeded.delete();
      }
      log.info('ensureAllDownloaded resumo', {
        total: this.working.length,
        reused,
        skipped: this.working.length - wanted.length,
        redownloadNeededUrlChange: wanted.filter(downloadUrlChanged).length,
        downloaded: wanted.length,
        missing: this.working.filter((media) => !isOnDisk(media)).length,
      });
      return this.working;
    } finally {
      this.hasEnded = true;
      if (this.notice) clearTimeout(this.notice);
      release();
    }
  }

  /** One look at the directory tells of all files: a playlist that hasn't changed touches none of them. */
  private async takeWhatIsThere(): Promise<number> {
    const { directory, cachedFiles } = this.rooms;
    const present = new Set(await directory.names());
    const before = [...this.working];
    for (const [index, media] of before.entries()) {
      if (isOnDisk(media) && !present.has(basename(media.localPath ?? ''))) {
        this.working[index] = withoutFile(media);
      }
    }
    cachedFiles.ensureUrlIndex(this.working);
    const reused = await this.reuse();
    if (this.working.some((media, index) => media !== before[index])) this.tellSoon();
    return reused;
  }

  /** A former playlist's films could take hours on a weak line. */
  private async clearTheLine(): Promise<void> {
    const { running, directory } = this.rooms;
    if (running.count === 0) return;
    const hashes = await Promise.all(this.working.map(({ url }) => directory.hashUrl(url ?? '')));
    await running.stopAllBut(new Set(hashes));
  }

  /** One media for each file, the most urgent first. */
  private async findMissing(): Promise<Media[]> {
    const byHash = new Map<string, Media>();
    for (const media of inDownloadOrder(this.working, getCurrentTime(), this.currentIndex)) {
      if (hasRightFile(media)) continue;
      if (!canBeFetched(media)) {
        const text = media.url
          ? 'Pulando download: URL do Firebase Storage sem token/assinatura'
          : 'Pulando download para mídia sem URL';
        log.warn(text, { id: media.id.slice(0, 8) });
        continue;
      }
      const hash = await this.rooms.directory.hashUrl(media.url ?? '');
      if (!byHash.has(hash)) byHash.set(hash, media);
    }
    return [...byHash.values()];
  }

  private async download(medias: readonly Media[]): Promise<void> {
    const workers = await recommendedConcurrency(this.rooms.device.network);
    log.info('Iniciando downloads em lote', { tasks: medias.length, workers });
    const { downloader } = this.rooms;
    await new DownloadQueue(
      downloader,
      medias,
      (media) => this.take(media),
      () => this.isOver,
    ).processDownloadTasks(workers);
    // Some share their file with another item.
    if (!this.isOver) await this.reuse();
  }

  /** The number of items that have got a file which was there. */
  private async reuse(): Promise<number> {
    let reused = 0;
    for (const [index, media] of this.working.entries()) {
      if (hasRightFile(media) || !canBeFetched(media)) continue;
      const found = await this.rooms.cachedFiles.reuseByUrl(media);
      if (!found) continue;
      this.working[index] = found;
      reused += 1;
    }
    return reused;
  }

  private take(done: Media): void {
    if (this.isOver) return;
    this.lastProgress.start();
    const index = this.positions.get(done.id);
    if (index !== undefined) this.working[index] = done;
    this.tellSoon();
    if (!this.lastStore.isWithin(STORE_PAUSE_MS)) void this.store();
  }

  private tellSoon(): void {
    this.notice ??= setTimeout(() => {
      this.notice = null;
      if (!this.isOver) this.listeners.tell([...this.working]);
    }, PROGRESS_PAUSE_MS);
  }

  /** The stored list also holds what isn't in schedule now, and may be newer than this run: only the files are told. */
  private async store(): Promise<void> {
    this.lastStore.start();
    const known = [...this.working];
    await this.rooms.storedList.change((stored) =>
      stored.length > 0 ? withFilesOf(stored, known.filter(hasRightFile)) : known,
    );
  }
}
