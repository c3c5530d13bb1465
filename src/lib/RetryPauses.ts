import { computeBackoffDelay } from './computeBackoffDelay';
import { Stopwatch } from './Stopwatch';

/** Has something tried again with growing pauses, and at once when there is a reason for hope. */
export class RetryPauses {
  private failures = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private readonly sinceAttempt = new Stopwatch();

  constructor(
    private readonly tryAgain: () => void,
    private readonly pauses: { baseMs: number; maxMs: number },
  ) {}

  /** After an attempt that has left something to do. */
  plan({ hasProgress = false } = {}): void {
    clearTimeout(this.timer);
    this.failures = hasProgress ? 1 : this.failures + 1;
    this.timer = setTimeout(this.attempt, computeBackoffDelay({ attempt: this.failures, ...this.pauses }));
  }

  /** A connection that comes and goes is no reason for more than one attempt within the shortest pause. */
  hope(): void {
    if (!this.sinceAttempt.isWithin(this.pauses.baseMs)) this.attempt();
  }

  /** The next failure counts as the first. */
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
