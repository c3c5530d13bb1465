import { failAfter } from '../../lib/failAfter';
import type { SteadyTimers } from '../application';
import { NoAnswer } from '../NoAnswer';

/** The adapters of a television wait no longer for most calls. */
const USUAL_LIMIT_MS = 30_000;

export interface CallTraits {
  /** What the call takes on top of `callMs`. */
  ms?: number;
  /** The caller gives up after so long; the call stays where it is. */
  limitMs?: number;
}

/**
 * A thread of the television, which carries its calls out one after the other: whatever keeps it busy keeps all others
 * waiting. It takes no time until a test says so.
 */
export class Thread {
  /** What every call takes. */
  callMs = 0;
  /** How much of a file it reads in a millisecond where all of it is needed, as for a digest. */
  bytesPerMs = Infinity;
  private isBusy = false;
  private readonly waiting: (() => void)[] = [];

  constructor(
    private readonly name: string,
    private readonly timers: Pick<SteadyTimers, 'after'>,
  ) {}

  /** Carried out at once when nothing is before it. Work that gives a promise keeps the thread busy until that settles. */
  run<T>(work: () => T | Promise<T>, { ms = 0, limitMs = USUAL_LIMIT_MS }: CallTraits = {}): Promise<T> {
    const takesMs = ms + this.callMs;
    const answer = new Promise<T>((resolve) => {
      const carryOut = () => {
        try {
          const result = work();
          resolve(result);
          if (result instanceof Promise) {
            void result.then(this.free, this.free);
            return;
          }
        } catch (error) {
          resolve(fail(error));
        }
        this.free();
      };
      const begin = () => {
        this.isBusy = true;
        if (takesMs > 0) this.timers.after(takesMs, carryOut);
        else carryOut();
      };
      if (this.isBusy) this.waiting.push(begin);
      else begin();
    });
    // Else it is there already.
    if (!this.isBusy) return answer;
    return failAfter(answer, limitMs, () => new NoAnswer(this.name, limitMs));
  }

  /** Whatever kept it busy is over. */
  readonly free = (): void => {
    this.isBusy = false;
    this.waiting.shift()?.();
  };
}

async function fail(error: unknown): Promise<never> {
  throw error;
}
