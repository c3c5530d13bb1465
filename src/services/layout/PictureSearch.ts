import { computeBackoffDelay } from '../../lib/computeBackoffDelay';
import { inTime } from '../../lib/inTime';
import { mediaCacheService } from '../mediaCacheService';
import { isWary } from '../restart/ShortLives';

/** Enough for what is on the disk. What isn't shows from its address while it is being stored. */
const HEAD_START_MS = 300;
const RETRY = { baseMs: 3_000, maxMs: 300_000 };

/** Finds a picture for as long as somebody shows it: on the disk if it can, else at its address. */
export class PictureSearch {
  private found: string | null = null;
  private failures = 0;
  private isFileDamaged = false;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private hasEnded = false;

  /** The listener gets null when there is nothing to show for now. */
  constructor(
    private readonly url: string,
    private readonly onFound: (uri: string | null) => void,
    private readonly cache: Pick<typeof mediaCacheService, 'ensureImageCached'> = mediaCacheService,
  ) {
    void this.look();
  }

  /** What was found can't be drawn: a damaged file, or an address out of reach. */
  reject(uri: string): void {
    if (uri !== this.found) return;
    this.isFileDamaged ||= uri !== this.url;
    this.tell(uri === this.url ? null : this.url);
    this.lookLater();
  }

  /** For when the connection returns. */
  retryNow(): void {
    const isOnDisk = this.found !== null && this.found !== this.url;
    if (isOnDisk) return;
    this.failures = 0;
    void this.look();
  }

  end(): void {
    this.hasEnded = true;
    clearTimeout(this.timer);
  }

  private async look(): Promise<void> {
    clearTimeout(this.timer);
    if (await isWary()) return this.lookLater();
    const caching = this.cache.ensureImageCached(this.url, { isDamaged: this.isFileDamaged });
    let file = await inTime(caching, HEAD_START_MS, null);
    if (file === null) {
      this.tell(this.url);
      file = await caching;
    }
    if (file === null) {
      this.lookLater();
      return;
    }
    this.isFileDamaged = false;
    this.tell(file);
  }

  private tell(uri: string | null): void {
    if (this.hasEnded || uri === this.found) return;
    this.found = uri;
    this.onFound(uri);
  }

  private lookLater(): void {
    clearTimeout(this.timer);
    if (this.hasEnded) return;
    this.failures += 1;
    const wait = computeBackoffDelay({ attempt: this.failures, ...RETRY });
    this.timer = setTimeout(() => void this.look(), wait);
  }
}
