import { inTime } from '../../lib/inTime';
import { RetryPauses } from '../../lib/RetryPauses';
import { mediaCacheService } from '../mediaCacheService';
import { awaitPageTurn } from '../restart/ShortLives';

/** Enough for what is on the disk. What isn't shows from its address while it is being stored. */
const HEAD_START_MS = 300;
const RETRY = { baseMs: 3_000, maxMs: 300_000 };

/** Finds a picture for as long as somebody shows it: on the disk if it can, else at its address. */
export class PictureSearch {
  private found: string | null = null;
  private isFileDamaged = false;
  private readonly retries = new RetryPauses(() => void this.look(), RETRY);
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
    this.retries.stop();
    void this.look();
  }

  end(): void {
    this.hasEnded = true;
    this.retries.stop();
  }

  private async look(): Promise<void> {
    await awaitPageTurn(() => !this.hasEnded && this.found === null);
    if (this.hasEnded) return;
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
    if (!this.hasEnded) this.retries.plan();
  }
}
