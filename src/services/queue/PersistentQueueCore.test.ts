/*
 * Runs a stored queue against a device in memory and compares what it holds with what a restart
 * would find. Tests put raw text on the disk or add through a queue, then read the result back
 * with a second queue on the restarted device. The clock is fake, so ages, write delays and
 * retries pass only when a test advances it. Queues built in one test share a storage key, so a
 * later one first loads what an earlier one left, unless it is cleared.
 */
import * as v from 'valibot';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';

import { createMemoryDevice } from '../../platform/memory';
import { getLogger } from '../logging/getLogger';
import { GATHER_MS } from '../persistence/GatheredWrites';
import { PersistentQueueCore, type PersistentQueueOptions } from './PersistentQueueCore';

const KEY = 'test_queue';
const MINUTE = 60_000;
const NOW = Date.parse('2026-03-01T12:00:00.000Z');

const itemSchema = v.object({
  id: v.string(),
  createdAt: v.string(),
  priority: v.optional(v.number()),
  text: v.optional(v.string()),
  more: v.optional(v.unknown()),
});
type Item = v.InferOutput<typeof itemSchema>;

const item = (id: string, more: Partial<Item> = {}): Item => ({
  id,
  createdAt: new Date().toISOString(),
  ...more,
});

let device = createMemoryDevice();
let { storage } = device;

/**
 * The default store is looked up at each call, so a queue gets the device that beforeEach has just
 * made.
 */
const queueWith = (options: Partial<PersistentQueueOptions<Item>> = {}, store = storage) =>
  new PersistentQueueCore<Item>({ storageKey: KEY, itemSchema, maxSize: 3, ttlMs: 0, ...options }, store);

const idsIn = (queue: PersistentQueueCore<Item>) => queue.items.map(({ id }) => id).join('');
const store = (items: unknown[], meta?: object) =>
  storage.entries.set(KEY, JSON.stringify({ items, lastUpdated: 'then', meta }));

/** What a queue finds after a power cut in so long. */
async function storedIds(inMs = GATHER_MS): Promise<string> {
  // Changes still waiting for their write after this time are lost to the new queue, as in a power
  // cut, while the tested queue goes on with its own device. The reader's maxSize of 3 doesn't
  // shorten a longer stored list, since loading applies the age limit but not the size.
  await vi.advanceTimersByTimeAsync(inMs);
  const next = queueWith({}, device.restart().storage);
  await next.initialize();
  return idsIn(next);
}

beforeEach(() => {
  vi.useFakeTimers({ now: NOW });
  device = createMemoryDevice();
  ({ storage } = device);
});

afterEach(() => {
  vi.useRealTimers();
});

describe('loading', () => {
  it('takes back items, order and counters, and reads the store once', async () => {
    store([item('a'), item('b')], { totalDropped: 4, mode: 'idle' });
    const read = vi.spyOn(storage, 'getMany');
    const queue = queueWith();
    // The three calls start before anything is loaded and must share one load. The add waits for
    // it, so c lands behind a and b.
    await Promise.all([queue.initialize(), queue.add(item('c')), queue.initialize()]);
    expect(idsIn(queue)).toBe('abc');
    expect(queue.totalDropped).toBe(4);
    expect(queue.getMeta('mode')).toBe('idle');
    expect(read).toHaveBeenCalledTimes(1);
  });

  it('drops what is as old as the age limit, or of no known age', async () => {
    // With a limit of 1000 ms, a is exactly that old and goes, while b at 999 ms stays. The date
    // of c was cut and can't be parsed, so it goes too. A time in the future (d) and one a few
    // hours into 1970 (e) are kept.
    store([
      item('a', { createdAt: new Date(NOW - 1000).toISOString() }),
      item('b', { createdAt: new Date(NOW - 999).toISOString() }),
      item('c', { createdAt: '2026-03-01T12:00…[truncado]' }),
      item('d', { createdAt: new Date(NOW + 9999).toISOString() }),
      item('e', { createdAt: '1970-01-01T05:00:00.000Z' }),
    ]);
    const queue = queueWith({ ttlMs: 1000, maxSize: 9 });
    await queue.initialize();
    expect(idsIn(queue)).toBe('bde');
  });

  it.each([
    ['half a text', '{"items":[{"id"'],
    ['another structure', '[]'],
  ])('starts empty with %s, and works on', async (_, text) => {
    storage.entries.set(KEY, text);
    const queue = queueWith();
    await queue.add(item('z'));
    expect(await storedIds()).toBe('z');
  });

  it('loses an item that can not be read, and not those beside it', async () => {
    store([item('a'), { id: 1 }, null, item('b')]);
    const queue = queueWith();
    await queue.add(item('z'));
    expect(await storedIds()).toBe('abz');
  });

  // Android's SQLite reports a row that it can't hand over with such messages. Trying again
  // wouldn't help, so the text is given up, unlike after the failures in the next test.
  it.each([
    'Row too big to fit into CursorWindow requiredPos=0, totalPos=1',
    "Couldn't read row 0, col 0 from CursorWindow.  Make sure the Cursor is initialized correctly before accessing data from it.",
  ])(
    'gives up a text that a television will never read back, and the room that it takes: %s',
    async (error) => {
      store([item('a', { text: 'x'.repeat(3_000_000) })]);
      // The failure hits the first text alone, so b in the second one must still come back.
      storage.fail('getMany', { error, only: KEY });
      storage.entries.set(`${KEY}:1`, JSON.stringify({ items: [item('b')], lastUpdated: 'then' }));
      const queue = queueWith();
      await queue.add(item('c'));
      expect(await storedIds()).toBe('bc');
      expect([...storage.entries.values()].join('').length).toBeLessThan(1000);
    },
  );

  it.each(['keys', 'getMany'] as const)(
    'works on when %s fails, and finds all at the next start',
    async (call) => {
      store([item('a')], { mode: 'idle' });
      // A queue that couldn't load has to write beside the unread text, not over it. Setting meta
      // is the trap here: the counters live in the same text as a, and writing them now would wipe
      // it out.
      storage.fail(call);
      const queue = queueWith({ maxSize: 99 });
      await queue.add(item('y'));
      await queue.setMeta('mode', 'streaming');
      await queue.removeWhere(({ id }) => id === 'y');
      await queue.add(item('z'));
      storage.heal();
      expect(await storedIds()).toBe('az');
      // This queue never saw a, so clearing its memory isn't enough. It must list the stored
      // pieces and empty those as well.
      await queue.clear();
      expect(await storedIds()).toBe('');
    },
  );

  it('forgets also what the disk couldn’t tell when it was cleared', async () => {
    store([item('a')]);
    storage.entries.set(`${KEY}:7`, JSON.stringify({ items: [item('b')], lastUpdated: 'then' }));
    // Without the list of keys, clear can't know of the second text. It tries again later, which
    // is why the check waits a whole minute, and the retry must not take c away with the old
    // items.
    storage.fail('keys');
    const queue = queueWith();
    await queue.clear();
    await queue.add(item('c'));
    storage.heal();
    expect(await storedIds(MINUTE)).toBe('c');
  });

  it('comes before any change, so that nothing stored is lost', async () => {
    store([item('a'), item('b')]);
    // Each call goes to a fresh queue that nobody initialized. Loading first finishes the writes
    // that are still waiting, so the drop count and the mode, set through different queues, end up
    // in the same text.
    await queueWith().persist();
    await queueWith().countExternalDrop(2);
    await queueWith().setMeta('mode', 'idle');
    await queueWith().removeWhere(({ id }) => id === 'a');
    expect(await storedIds()).toBe('b');
    expect(storage.entries.get(KEY)).toContain('"meta":{"totalDropped":2,"mode":"idle"}');
  });
});

describe('a full queue', () => {
  const fill = async (queue: PersistentQueueCore<Item>, priorities: Record<string, number>) => {
    for (const [id, priority] of Object.entries(priorities)) await queue.add(item(id, { priority }));
  };
  const priorityOf = ({ priority = 0 }: Item) => priority;

  it('drops the oldest for each new item, or the oldest of the least valuable', async () => {
    const plain = queueWith();
    await fill(plain, { a: 1, b: 2, c: 3, d: 4 });
    expect(idsIn(plain)).toBe('bcd');

    const ranked = queueWith({ priorityOf });
    // Both queues use the same key: without this, b, c and d and the drop counted above would be
    // loaded here.
    await ranked.clear();
    // Room is made before the new item goes in, so d gets a place despite its low value. It pushes
    // out b, the older of the two with 2; then e pushes out d with 1, which leaves a, c and e.
    await fill(ranked, { a: 5, b: 2, c: 2, d: 1, e: 9 });
    expect(idsIn(ranked)).toBe('ace');
    expect(ranked.totalDropped).toBe(2);
  });

  it('reports the first loss at once and then how many there were, every 30 seconds', async () => {
    const warn = vi.spyOn(getLogger('persistent-queue'), 'warn');
    const queue = queueWith({ maxSize: 1 });
    // Here b, c and d each push out the one before. The first loss is logged at once and the other
    // two wait, so the loss caused by e makes 3 since that line and 4 in all.
    for (const id of 'abcd') await queue.add(item(id));
    expect(warn).toHaveBeenCalledTimes(1);
    vi.advanceTimersByTime(PersistentQueueCore.OVERFLOW_LOG_INTERVAL_MS);
    await queue.add(item('e'));
    expect(warn).toHaveBeenLastCalledWith(
      'Fila cheia - descartando eventos antigos (coalescido)',
      expect.objectContaining({ droppedSinceLastLog: 3, totalDropped: 4, maxSize: 1 }),
    );
  });

  it('sheds the least valuable, the older first', async () => {
    const queue = queueWith({ maxSize: 9, priorityOf });
    await fill(queue, { a: 2, b: 1, c: 2, d: 1, e: 1, f: 3 });
    expect(await queue.shedLowestPriority(0)).toBe(0);
    // First go b, d and e with 1, then a, the older of the two with 2. The later call asks for 9
    // but gets the 2 that are left, so 6 are counted as dropped.
    expect(await queue.shedLowestPriority(4)).toBe(4);
    expect(idsIn(queue)).toBe('cf');
    expect(await storedIds()).toBe('cf');
    expect(await queue.shedLowestPriority(9)).toBe(2);
    expect(await queue.shedLowestPriority(9)).toBe(0);
    expect(queue.totalDropped).toBe(6);
  });
});

describe('a long queue', () => {
  const text = 'x'.repeat(999);
  // The space keeps the joined ids apart, and Number still reads '200 ' as 200.
  const ids = Array.from({ length: 400 }, (_, index) => `${index} `);
  let queue: PersistentQueueCore<Item>;

  beforeEach(async () => {
    // The 400 items take over 400,000 characters, far beyond the default budget of 120,000, so
    // both limits are raised to keep them all.
    queue = queueWith({ maxSize: 1000, maxTotalBytes: 1_000_000 });
    for (const id of ids) await queue.add(item(id, { text }));
    // Written here, so that the tests count and wait for their own changes alone.
    await queue.flushPersist();
  });

  it('costs little to write at a change, wherever it is', async () => {
    let written = 0;
    const setMany = storage.setMany.bind(storage);
    vi.spyOn(storage, 'setMany').mockImplementation((entries) => {
      // A removed piece comes as null, which join turns into no text, so deletions add nothing to
      // the sum.
      written += [...entries.values()].join('').length;
      return setMany(entries);
    });
    await queue.add(item('new', { text }));
    await queue.removeWhere(({ id }) => id === '200 ');
    await queue.removeWhere(({ id }) => id === '0 ');
    const left = ids.filter((id) => id !== '0 ' && id !== '200 ');
    expect(await storedIds()).toBe(`${left.join('')}new`);
    expect(written).toBeLessThan(50_000);
  });

  it('keeps its order over restarts, and leaves nothing behind when it is empty', async () => {
    const next = queueWith({ maxSize: 1000, maxTotalBytes: 1_000_000 });
    await next.add(item('new'));
    // Number('new') is NaN, which is not below 390, so the new item stays with the last ten.
    await next.removeWhere(({ id }) => Number(id) < 390);
    expect(await storedIds()).toBe(`${ids.slice(390).join('')}new`);
    await next.removeWhere(() => true);
    await next.flushPersist();
    // Empty pieces are deleted except the first, which stays because it holds the counters.
    expect([...storage.entries.keys()]).toEqual([KEY]);
  });

  it('gives up its least valuable items when its texts take too much room', async () => {
    const small = queueWith({
      maxSize: 1000,
      maxTotalBytes: 3500,
      priorityOf: ({ priority = 0 }) => priority,
    });
    await small.clear();
    // An item takes about 1070 characters, so three fit into 3500 and a fourth doesn't. Adding d
    // costs a, e costs c, and f costs e: each time the oldest with priority 0 leaves.
    for (const [index, id] of [...'abcdef'].entries())
      await small.add(item(id, { text, priority: index % 2 }));
    expect(idsIn(small)).toBe('bdf');
    expect(small.totalDropped).toBe(3);
  });
});

describe('an item like a queued one', () => {
  const keyOf = ({ text = '' }: Item) => text;

  it('is refused, or takes the place of the queued one', async () => {
    const queue = queueWith({ keyOf, maxSize: 2 });
    await queue.add(item('a', { text: 'x' }));
    await queue.add(item('b', { text: 'y' }));
    expect(await queue.add(item('c', { text: 'x' }), 'dedupe')).toBe(false);
    expect(idsIn(queue)).toBe('ab');
    // The new item takes the old one's place in the order, so d stands before b.
    expect(await queue.add(item('d', { text: 'x' }), 'coalesce')).toBe(true);
    expect(idsIn(queue)).toBe('db');
    expect(queue.hasKey('y')).toBe(true);
    // Without a mode the key isn't compared, so e is queued beside its like d. The queue is full
    // at 2, and d leaves as the oldest.
    expect(await queue.add(item('e', { text: 'x' }))).toBe(true);
    expect(idsIn(queue)).toBe('be');
  });
});

describe('an item beyond its budget', () => {
  it('is cut', async () => {
    const queue = queueWith({ maxItemBytes: 300 });
    expect(await queue.add(item('a', { text: 'x'.repeat(999) }))).toBe(true);
    expect(queue.items[0]?.text).toMatch(/^x+…\[truncado\]$/);
    expect(queue.totalTruncated).toBe(1);
    expect(await storedIds()).toBe('a');
  });

  it('is refused when the stored queue would become unreadable with it', async () => {
    const queue = queueWith({ maxItemBytes: 200 });
    await queue.add(item('a'));
    const numbers = Object.fromEntries(Array.from({ length: 99 }, (_, index) => [`n${index}`, index]));
    const endless: Record<string, unknown> = {};
    // An object that contains itself has no JSON text at all, so there is nothing to cut. The 99
    // numbers of b do have one, but cutting can't bring it within 200 characters.
    endless['self'] = endless;
    expect(await queue.add(item('b', { more: numbers }))).toBe(false);
    expect(await queue.add(item('c', { more: endless }))).toBe(false);
    await queue.add(item('d'));
    expect(queue.totalDropped).toBe(2);
    expect(await storedIds()).toBe('ad');
  });
});

describe('writing', () => {
  it('waits for a burst of changes, but never longer than for its first', async () => {
    const queue = queueWith({ keyOf: ({ text = '' }) => text });
    await queue.add(item('a', { text: 'x' }));
    // The wait runs from the first change and isn't restarted by later ones: 1500, 499 and 1 ms
    // add up to 2000, when all changes are written together.
    expect(await storedIds(1500)).toBe('');
    await queue.add(item('b', { text: 'x' }), 'coalesce');
    await queue.add(item('c'));
    expect(await storedIds(499)).toBe('');
    expect(await storedIds(1)).toBe('bc');
  });

  it('does not wait for an urgent item, which takes the others along', async () => {
    const set = vi.spyOn(storage, 'setMany');
    const queue = queueWith({ isUrgent: ({ priority = 0 }) => priority > 0 });
    await queue.add(item('a'));
    await queue.add(item('b', { priority: 1 }));
    expect(await storedIds(0)).toBe('ab');
    // Long enough for the write that a had been waiting for; it must not come, since a went along
    // with b.
    await vi.advanceTimersByTimeAsync(9000);
    expect(set).toHaveBeenCalledTimes(1);
  });

  it('lets the removal of what was sent wait for a write that comes anyway', async () => {
    const queue = queueWith({ removalDelayMs: 60_000 });
    await queue.replaceItems([item('a'), item('b')]);
    await queue.persist();
    await queue.removeWhere(({ id }) => id === 'a');
    expect(await storedIds(59_999)).toBe('ab');
    expect(await storedIds(1)).toBe('b');
    await queue.removeWhere(({ id }) => id === 'b');
    // The removal of b alone could wait a minute, but the usual, shorter wait of this add takes it
    // along.
    await queue.add(item('c'));
    expect(await storedIds()).toBe('c');
  });

  it('stores what was there at the call, whatever is forgotten right after it', async () => {
    const queue = queueWith();
    await queue.add(item('a'));
    // Not awaited on purpose: the changes must be collected during the call itself, or the reset
    // on the next line would leave nothing to write.
    void queue.flushPersist();
    queue.resetInMemory();
    expect(queue.size).toBe(0);
    await queue.add(item('b'));
    expect(idsIn(queue)).toBe('ab');
    // This time nothing was flushed, so b is lost, and the write still planned for it must not
    // harm the stored a.
    queue.resetInMemory();
    expect(await storedIds(9000)).toBe('a');
  });
});
