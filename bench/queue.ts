/*
 * Times the adding of one item to a PersistentQueueCore that already holds SIZE items, on storage
 * in memory, and returns two figures. The queue is filled once and then shared by the
 * measurements, so their order counts: a run whose result is dropped, a first timing, 50,000
 * further adds and a second timing. The baseline does a shift, a push and a JSON.stringify for
 * each item.
 */
import * as v from 'valibot';

import { createMemoryDevice } from '../src/platform/memory';
import { PersistentQueueCore } from '../src/services/queue/PersistentQueueCore';
import { medianMs, type Figure } from './Figure';

const SIZE = 10_000;
const ADDS_IN_A_ROUND = 200;

const itemSchema = v.object({
  id: v.string(),
  createdAt: v.string(),
  priority: v.number(),
  text: v.string(),
});
type Item = v.InferOutput<typeof itemSchema>;

const newItem = (): Item => ({
  id: PersistentQueueCore.generateId(),
  createdAt: new Date().toISOString(),
  priority: 20,
  text: 'x'.repeat(250),
});

async function timeOfAnAdd(add: (item: Item) => unknown): Promise<number> {
  const round = async () => {
    for (let count = 0; count < ADDS_IN_A_ROUND; count += 1) await add(newItem());
  };
  // The median is that of a whole round, so a round of 4 ms gives 4 / 200 = 0.02 ms for one add.
  return (await medianMs(round)) / ADDS_IN_A_ROUND;
}

/** The largest queue that the player keeps is that of its log lines. */
export async function figures(): Promise<Figure[]> {
  const queue = new PersistentQueueCore<Item>(
    {
      storageKey: 'bench',
      itemSchema,
      maxSize: SIZE,
      ttlMs: 0,
      priorityOf: ({ priority }) => priority,
    },
    createMemoryDevice().storage,
  );
  // Filled up to maxSize, so that the adds below meet a queue without room.
  await queue.replaceItems(Array.from({ length: SIZE }, newItem));
  await timeOfAnAdd((item) => queue.add(item));
  const young = await timeOfAnAdd((item) => queue.add(item));
  for (let count = 0; count < 50_000; count += 1) await queue.add(newItem());
  const old = await timeOfAnAdd((item) => queue.add(item));

  const list = queue.items;
  const bare = await timeOfAnAdd((item) => {
    // One out for each one in keeps the list at the same length through all the rounds.
    list.shift();
    list.push(item);
    return JSON.stringify(item);
  });
  return [
    {
      name: `Adding an item to a full queue of ${SIZE}`,
      value: young,
      unit: 'ms',
      bare: { what: 'a plain list and the JSON text of the item', value: bare },
    },
    {
      name: 'The same after 50000 more items',
      value: old,
      unit: 'ms',
      bare: { what: 'the time before', value: young },
    },
  ];
}
