/**
 * The life of the cache from one purge, or reload of the player's logic, to the next. What began in an earlier one
 * stops, writes nothing and reports nothing: keep `signal` when you begin, and look at its `aborted` after each wait.
 */
export class CacheSession {
  downloadsEnabled = true;
  clearingAll = false;
  private life = new AbortController();

  get signal(): AbortSignal {
    return this.life.signal;
  }

  get allowsDownloads(): boolean {
    return this.downloadsEnabled && !this.clearingAll;
  }

  /** Stops whatever runs for the present one. */
  startNew(): void {
    const ended = this.life;
    this.life = new AbortController();
    ended.abort();
  }
}
