import { basename } from '../../../lib/paths';
import { Listeners } from '../../../lib/Listeners';
import { Stopwatch } from '../../../lib/Stopwatch';
import { getLogger } from '../../logging/getLogger';
import { downloadUrlChanged, withFilesOnDisk, withoutFile } from '../../media/downloadState';
import type { Media } from '../../media/Media';
import { isOnDisk } from '../../media/playability';
import { canBeFetched, isFileOutdated } from '../mediaFile';
import type { CacheRooms } from '../rooms';
import { recommendedConcurrency } from './downloadConcurrency';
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
    currentIndex: number,
  ) {
    this.working = [...medias];
    this.positions = new Map(medias.map(({ id }, index) => [id, index]));
    this.signal = rooms.session.signal;
    this.lastProgress.start();
    this.lastStore.start();
    this.result = this.run(currentIndex);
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

  private async run(currentIndex: number): Promise<Media[]> {
    const release = this.rooms.unneeded.hold(this.working);
    try {
      await this.takeWhatIsThere();
      await this.clearTheLine();
      const wanted = await this.findMissing(currentIndex);
      if (wanted.length > 0) await this.download(wanted);
      if (!this.isOver) {
        await this.store();
        await this.rooms.unneeded.delete();
      }
      log.info('ensureAllDownloaded resumo', {
        total: this.working.length,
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
  private async takeWhatIsThere(): Promise<void> {
    const { directory, cachedFiles } = this.rooms;
    const present = new Set(await directory.names());
    const before = [...this.working];
    for (const [index, media] of before.entries()) {
      if (isOnDisk(media) && !present.has(basename(media.localPath ?? ''))) {
        this.working[index] = withoutFile(media);
      }
    }
    await cachedFiles.index(this.working);
    await this.reuse();
    if (this.working.some((media, index) => media !== before[index])) this.tellSoon();
  }

  /** A former playlist's films could take hours on a weak line. */
  private async clearTheLine(): Promise<void> {
    const { running, directory } = this.rooms;
    if (running.count === 0) return;
    const hashes = await Promise.all(this.working.map(({ url }) => directory.hashUrl(url ?? '')));
    await running.stopAllBut(new Set(hashes));
  }

  /** What is on the screen comes first, then the next two. One media for each file. */
  private async findMissing(currentIndex: number): Promise<Media[]> {
    const byHash = new Map<string, { media: Media; isUrgent: boolean }>();
    const { length } = this.working;
    for (const [index, media] of this.working.entries()) {
      if (hasRightFile(media) || !canBeFetched(media)) continue;
      const hash = await this.rooms.directory.hashUrl(media.url ?? '');
      const isUrgent = (index - currentIndex + length) % length < 3;
      const other = byHash.get(hash);
      if (!other) byHash.set(hash, { media, isUrgent });
      else other.isUrgent ||= isUrgent;
    }
    const missing = [...byHash.values()];
    const urgent = missing.filter(({ isUrgent }) => isUrgent);
    const others = missing.filter(({ isUrgent }) => !isUrgent);
    return [...urgent, ...others].map(({ media }) => media);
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
    ).process(workers);
    // Some share their file with another item.
    if (!this.isOver) await this.reuse();
  }

  private async reuse(): Promise<void> {
    for (const [index, media] of this.working.entries()) {
      if (hasRightFile(media) || !canBeFetched(media)) continue;
      const reused = await this.rooms.cachedFiles.reuseByUrl(media);
      if (reused) this.working[index] = reused;
    }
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
      stored.length > 0 ? withFilesOnDisk(stored, known.filter(hasRightFile)) : known,
    );
  }
}

const hasRightFile = (media: Media): boolean =>
  isOnDisk(media) && !downloadUrlChanged(media, media) && !isFileOutdated(media);
