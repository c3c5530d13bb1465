/** One number that matters, beside the same work done without the player's code, measured in the same run. */
export interface Figure {
  name: string;
  value: number;
  unit: 'ms' | 'KB' | 'writes' | 'renders';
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
  return median(taken);
}

export function median(values: readonly number[]): number {
  return [...values].sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN;
}

/** The memory in use, without what only waits to be collected. */
export function heapKB(): number {
  if (!globalThis.gc) throw new Error('The heap can only be weighed with --expose-gc.');
  globalThis.gc();
  globalThis.gc();
  return process.memoryUsage().heapUsed / 1024;
}
