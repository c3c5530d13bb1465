import { allDone } from './allDone';

/** Runs the worker over all items, in their order, so many at a time. */
export async function runWithConcurrency<T>(
  items: readonly T[],
  limit: number,
  worker: (item: T) => Promise<void>,
): Promise<void> {
  const waiting = items.values();
  const work = async () => {
    for (const item of waiting) await worker(item);
  };
  await allDone(Array.from({ length: Math.min(Math.max(1, limit), items.length) }, work));
}
