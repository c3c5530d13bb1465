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

test('what a full disk refuses is written with the next change, and told once', async () => {
  const tell = vi.spyOn(getLogger('gathered-writes'), 'error');
  const change = keep();
  storage.fail('setMany');
  change({ a: 'old', b: 'old' });
  await writes.writeNow();
  change({ a: 'new' });
  await writes.writeNow();
  expect(tell).toHaveBeenCalledOnce();
  storage.heal();
  change({ c: 'new' });
  await vi.advanceTimersByTimeAsync(GATHER_MS);
  expect(stored()).toEqual({ a: 'new', b: 'old', c: 'new' });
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
