/** One number that matters, beside the same work done without the player's code, measured in the same run. */
export interface Figure {
  name: string;
  value: number;
  unit: 'ms' | 'µs' | 'KB' | 'MB';
  bare?: { what: string; value: number };
}

/** The median time of one run in milliseconds. */
export async function medianMs(run: () => unknown, times = 15): Promise<number> {
  const taken: number[] = [];
  for (let i = 0; i < times; i += 1) {
    const start = performance.now();
    await run();
    taken.push(performance.now() - start);
  }
  taken.sort((a, b) => a - b);
  return taken[Math.floor(taken.length / 2)] ?? Number.NaN;
}
