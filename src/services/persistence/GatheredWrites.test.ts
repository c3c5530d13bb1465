import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { createMemoryDevice } from '../../platform/memory';
import { getLogger } from '../logging/getLogger';
import { ReloadHistory } from '../restart/ReloadHistory';
import { SafeReload } from '../safeReload';
import { GATHER_MS, GatheredWrites } from './GatheredWrites';

let { storage } = createMemoryDevice();
let writes: GatheredWrites;

beforeEach(() => {
  vi.useFakeTimers();
  ({ storage } = createMemoryDevice());
  writes = GatheredWrites.of(storage);
});

afterEach(() => {
  vi.useRealTimers();
});

/** Somebody whose texts change all day. */
function keep(): (texts: Record<string, string | null>, withinMs?: number) => void {
  let changes = new Map<string, string | null>();
  const takeChanges = () => {
    const taken = changes;
    changes = new Map();
    return taken;
  };
  return (texts, withinMs) => {
    for (const [key, text] of Object.entries(texts)) changes.set(key, text);
    writes.writeSoon(takeChanges, withinMs);
  };
}
const stored = () => Object.fromEntries(storage.entries);

test('what several change in two seconds is written together, and once', async () => {
  const set = vi.spyOn(storage, 'setMany');
  const [position, queue, patient] = [keep(), keep(), keep()];
  storage.entries.set('old', 'text');
  patient({ log: 'sent' }, 60_000);
  position({ place: '1' });
  await vi.advanceTimersByTimeAsync(GATHER_MS - 1);
  queue({ reports: 'a', old: null });
  position({ place: '2' });
  expect(stored()).toEqual({ old: 'text' });
  await vi.advanceTimersByTimeAsync(1);
  expect(stored()).toEqual({ place: '2', reports: 'a', log: 'sent' });
  await vi.advanceTimersByTimeAsync(60_000);
  expect(set).toHaveBeenCalledOnce();
});

test('a slow disk gets the newest of what piles up, in the right order', async () => {
  const waiting: (() => void)[] = [];
  const set = vi.spyOn(storage, 'setMany').mockImplementation(
    (texts) =>
      new Promise((resolve) => {
        waiting.push(() => {
          texts.forEach((text, key) => storage.entries.set(key, text));
          resolve();
        });
      }),
  );
  const change = keep();
  for (const text of ['a', 'b', 'c', 'd']) {
    change({ key: text });
    void writes.writeNow();
    await vi.advanceTimersByTimeAsync(0);
  }
  for (let turn = 0; turn < 2; turn += 1) {
    waiting.shift()?.();
    await vi.advanceTimersByTimeAsync(0);
  }
  expect(set).toHaveBeenCalledTimes(2);
  expect(stored()).toEqual({ key: 'd' });
});

test('what a full disk refuses is tried again ever more seldom, whatever changes, and told once', async () => {
  const tell = vi.spyOn(getLogger('gathered-writes'), 'error');
  const set = vi.spyOn(storage, 'setMany');
  const change = keep();
  storage.fail('setMany');
  change({ a: 'old', b: 'old' });
  for (let second = 0; second < 6 * 3600; second += 1) {
    change({ a: `${second}` }, second % 2 ? 0 : GATHER_MS);
    await vi.advanceTimersByTimeAsync(1000);
  }
  expect(set.mock.calls.length).toBeLessThan(50);
  expect(tell).toHaveBeenCalledOnce();

  storage.heal();
  await vi.advanceTimersByTimeAsync(600_000);
  expect(stored()).toEqual({ a: '21599', b: 'old' });
  change({ c: 'new' });
  await vi.advanceTimersByTimeAsync(GATHER_MS);
  expect(stored()).toHaveProperty('c');
});

test('a restart tries once more, whatever failed before', async () => {
  const change = keep();
  storage.fail('setMany', { times: 1 });
  change({ a: 'text' }, 0);
  await vi.advanceTimersByTimeAsync(0);
  await writes.writeNow();
  expect(stored()).toEqual({ a: 'text' });
});

test('in a full store, what goes makes room for what comes', async () => {
  const change = keep();
  const large = 'x'.repeat(2 * 1024 ** 2);
  for (const key of ['a', 'b', 'c']) storage.entries.set(key, large);
  change({ a: null, d: large });
  await writes.writeNow();
  expect([...storage.entries.keys()]).toEqual(['b', 'c', 'd']);
});

test('the logic restarts when everything is on the disk', async () => {
  const found = new Promise((resolve) => {
    const reload = async () => resolve(storage.entries.get('reports'));
    void new SafeReload(new ReloadHistory(storage), { reload }, writes)
      .run('ota_update', 'test')
      .catch(() => 0);
  });
  keep()({ reports: 'the last showing' });
  await vi.advanceTimersByTimeAsync(0);
  expect(await found).toBe('the last showing');
});
