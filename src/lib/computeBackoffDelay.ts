export interface Backoff {
  /** Counted from 1; anything below counts as the first. */
  attempt: number;
  baseMs: number;
  maxMs: number;
  /** Comes on top of the cap, so that screens that all wait the longest don't return together. */
  jitterMs?: number;
  /** Uniform in [0, 1). */
  random?: () => number;
}

/** Doubles the wait with each attempt, up to a cap. */
export function computeBackoffDelay({
  attempt,
  baseMs,
  maxMs,
  jitterMs = 0,
  random = Math.random,
}: Backoff): number {
  const doublings = (attempt > 0 ? attempt : 1) - 1;
  const jitter = jitterMs > 0 ? random() * jitterMs : 0;
  return Math.floor(Math.min(baseMs * 2 ** doublings, maxMs) + jitter);
}
