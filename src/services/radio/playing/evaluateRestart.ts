const WINDOW_MS = 600_000;
const LIMIT = 5;

/** Whether the radio may start again after giving up. A refused attempt counts, too. */
export function evaluateRestart(
  history: readonly number[],
  now: number,
  windowMs = WINDOW_MS,
  limit = LIMIT,
): { times: number[]; allow: boolean } {
  const times = [...history.filter((time) => now - time < windowMs), now];
  return { times, allow: times.length <= limit };
}
