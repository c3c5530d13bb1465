/** Rings once after so many milliseconds. Returns the way to stop. */
type Timer = (ms: number, ring: () => void) => () => void;

const ordinaryTimer: Timer = (ms, ring) => {
  const timer = setTimeout(ring, ms);
  return () => clearTimeout(timer);
};

/** The operation's result, or `fallback` when it takes longer than `ms`. The operation itself goes on. */
export async function inTime<T, F>(
  operation: Promise<T>,
  ms: number,
  fallback: F,
  onTimeout?: () => void,
  after = ordinaryTimer,
): Promise<T | F> {
  let stop = (): void => undefined;
  const timeUp = new Promise<F>((resolve) => {
    stop = after(ms, () => {
      onTimeout?.();
      resolve(fallback);
    });
  });
  try {
    return await Promise.race([operation, timeUp]);
  } finally {
    stop();
  }
}
