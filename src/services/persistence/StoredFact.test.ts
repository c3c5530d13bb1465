import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { createMemoryDevice } from '../../platform/memory';
import { StoredFact, textUnder } from './StoredFact';
import { TextFile } from './TextFile';

const MINUTE = 60_000;

let device = createMemoryDevice();
const make = (copy?: StoredFact<number>) =>
  new StoredFact<number>(copy ? textUnder('fact', device.storage) : new TextFile('copy.txt', device.files), {
    parse: (text) => Number(text) || null,
    onUnread: () => undefined,
    onUnwritten: () => undefined,
    ...(copy && { copy }),
  });
/** As the next start makes it. */
const start = () => make(make());
const stored = () => device.storage.entries.get('fact');

beforeEach(() => {
  vi.useFakeTimers();
  device = createMemoryDevice();
});

afterEach(() => {
  vi.useRealTimers();
});

test('a disk that fails for a while costs nothing that was stored, and nothing that is set', async () => {
  await start().set(1);
  device.storage.fail('get');
  device.storage.fail('set');
  const [reader, writer] = [start(), start()];
  const reading = reader.read();
  expect(await writer.set(2)).toBe(false);
  void writer.set(3);
  await vi.advanceTimersByTimeAsync(10 * MINUTE);
  device.storage.heal();
  await vi.advanceTimersByTimeAsync(5 * MINUTE);
  expect(await reading).toBeGreaterThan(0);
  expect(stored()).toBe('3');
});

test.each([
  { name: 'set', step: (fact: StoredFact<number>) => fact.set(2), value: 2 },
  { name: 'removed', step: (fact: StoredFact<number>) => fact.set(null), value: null },
  { name: 'changed', step: (fact: StoredFact<number>) => fact.change((old) => (old ?? 0) + 10), value: 11 },
])('what is $name while the disk is busy counts for more than its late answer', async ({ step, value }) => {
  await start().set(1);
  device.storage.fail('get');
  device.files.fail('readText');
  const fact = start();
  const reading = fact.read();
  await vi.advanceTimersByTimeAsync(0);
  void step(fact);
  device.storage.heal();
  device.files.heal();
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(await reading).toBe(value);
  expect(await start().read()).toBe(value);
});

test('a disk that doesn’t answer is asked once a minute, however many wait for it', async () => {
  await start().set(1);
  device.storage.fail('get');
  const fact = start();
  const answers = Array.from({ length: 50 }, () => fact.read());
  await vi.advanceTimersByTimeAsync(10 * MINUTE);
  const asked = vi.spyOn(device.storage, 'get');
  await vi.advanceTimersByTimeAsync(10 * MINUTE);
  expect(asked.mock.calls.length).toBeLessThan(15);
  device.storage.heal();
  await vi.advanceTimersByTimeAsync(2 * MINUTE);
  expect(await Promise.all(answers)).toEqual(answers.map(() => 1));
});

test('an answer has what was changed while everybody waited for it', async () => {
  await start().set(1);
  const fact = start();
  void fact.change((old) => (old ?? 0) + 10);
  expect(await Promise.all([fact.read(), fact.readNow()])).toEqual([11, 11]);
});

test('nothing is written after a removal', async () => {
  device.storage.fail('set');
  const fact = start();
  void fact.set(1);
  void fact.change(() => 2);
  await vi.advanceTimersByTimeAsync(MINUTE);
  await fact.set(null);
  device.storage.heal();
  await vi.advanceTimersByTimeAsync(60 * MINUTE);
  expect(stored()).toBeUndefined();
  expect(await start().read()).toBeNull();
});

test('a lost key-value store gets the value back from the copy, and a removal takes both', async () => {
  await start().set(1);
  device.storage.entries.clear();
  expect(await start().read()).toBe(1);
  await vi.advanceTimersByTimeAsync(0);
  expect(stored()).toBe('1');
  device.storage.entries.clear();
  await start().change((old) => (old ?? 0) + 10);
  expect(await start().read()).toBe(11);
  await start().set(null);
  expect(await start().read()).toBeNull();
});
