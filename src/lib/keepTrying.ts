import { computeBackoffDelay } from './computeBackoffDelay';
import { sleep } from './sleep';

interface Pauses {
  baseMs: number;
  maxMs: number;
  /** For ever unless given. */
  mostAttempts?: number;
  /** Somebody has just tried in vain. */
  isLater?: boolean;
}

/** Repeats a step, with growing pauses, until it says that nothing is left to be tried. False when it was given up. */
export async function keepTrying(
  step: (attempt: number) => boolean | Promise<boolean>,
  { baseMs, maxMs, mostAttempts = Infinity, isLater = false }: Pauses,
): Promise<boolean> {
  for (let attempt = 1; attempt <= mostAttempts; attempt += 1) {
    const pauses = isLater ? attempt : attempt - 1;
    if (pauses > 0) await sleep(computeBackoffDelay({ attempt: pauses, baseMs, maxMs }));
    if (await step(attempt)) return true;
  }
  return false;
}
