import { computeBackoffDelay } from '../../lib/computeBackoffDelay';
import { Stopwatch } from '../../lib/Stopwatch';

/** After so long without a removal, the next one is news again. */
const CALM_MS = 3_600_000;
const STAY_MS = { baseMs: 2000, maxMs: 600_000 };

/** A stick whose contact is loose comes and goes all day, and must not take the screen each time. */
export class LooseContact {
  private removals = 0;
  private readonly sinceRemoval = new Stopwatch();

  /** Tells whether it is news. */
  noteRemoval(): boolean {
    this.removals = this.sinceRemoval.isWithin(CALM_MS) ? this.removals + 1 : 1;
    this.sinceRemoval.start();
    return this.removals === 1;
  }

  /** Somebody is there, and sees to it. */
  forget(): void {
    this.sinceRemoval.reset();
  }

  /** How long a stick has to stay before it plays. */
  get stayMs(): number {
    if (!this.sinceRemoval.isWithin(CALM_MS)) return 0;
    return computeBackoffDelay({ attempt: this.removals, ...STAY_MS });
  }
}
