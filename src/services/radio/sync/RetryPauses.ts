import { computeBackoffDelay } from '../../../lib/computeBackoffDelay';
import { Stopwatch } from '../../../lib/Stopwatch';

const PAUSE = { baseMs: 60_000, maxMs: 3_600_000 };

/** Has something tried again with growing pauses, and at once when there is a reason for hope. */
export class RetryPauses {
  private failures = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private readonly sinceAttempt = new Stopwatch();

  constructor(private readonly tryAgain: () => void) {}

  /** After an attempt that has left something to do. */
  plan({ hasProgress }: { hasProgress: boolean }): void {
    clearTimeout(this.timer);
    this.failures = hasProgress ? 1 : this.failures + 1;
    this.timer = setTimeout(this.attempt, computeBackoffDelay({ attempt: this.failures, ...PAUSE }));
  }

  /** A connection that comes and goes is no reason for more than one attempt a minute. */
  hope(): void {
    if (!this.sinceAttempt.isWithin(PAUSE.baseMs)) this.attempt();
  }

  stop(): void {
    clearTimeout(this.timer);
    this.failures = 0;
    this.sinceAttempt.reset();
  }

  private readonly attempt = (): void => {
    this.sinceAttempt.start();
    this.tryAgain();
  };
}
