/**
 * Milliseconds on a clock that only runs forward. For durations, ages and cooldowns: a television's date can jump by
 * years when it first reaches the network, and then a difference of dates means nothing.
 */
export const uptimeMs = (): number => performance.now();

/** Tells how long ago something has happened, by a clock that nobody can set. */
export class Stopwatch {
  private startedAt = -Infinity;

  /** Starts anew when it runs. */
  start(): void {
    this.startedAt = uptimeMs();
  }

  reset(): void {
    this.startedAt = -Infinity;
  }

  get isRunning(): boolean {
    return this.startedAt !== -Infinity;
  }

  /** Infinity when it doesn't run: what never happened is long ago. */
  get elapsedMs(): number {
    return uptimeMs() - this.startedAt;
  }

  isWithin(spanMs: number): boolean {
    return this.elapsedMs < spanMs;
  }
}
