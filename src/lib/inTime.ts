/** The operation's result, or `fallback` when it takes longer than `ms`. The operation itself goes on. */
export async function inTime<T, F>(
  operation: Promise<T>,
  ms: number,
  fallback: F,
  onTimeout?: () => void,
): Promise<T | F> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timeUp = new Promise<F>((resolve) => {
    timer = setTimeout(() => {
      onTimeout?.();
      resolve(fallback);
    }, ms);
  });
  try {
    return await Promise.race([operation, timeUp]);
  } finally {
    clearTimeout(timer);
  }
}
