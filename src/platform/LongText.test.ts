import { beforeEach, expect, test } from 'vitest';

import { LongText } from './LongText';
import { createMemoryDevice } from './memory';

const KEY = 'media_cache_state';
const MEGABYTE = 1_000_000;

let { storage } = createMemoryDevice();
let text: LongText;

beforeEach(() => {
  ({ storage } = createMemoryDevice());
  text = new LongText(KEY, storage);
});

test.each([
  ['plain', 'x'.repeat(1.9 * MEGABYTE)],
  ['accented', 'ã'.repeat(0.95 * MEGABYTE)],
])('the logic before this one can read a long %s text', async (_, long) => {
  await text.write(long);
  expect(await storage.get(KEY)).toBe(long);
  expect(await text.read()).toBe(long);
});

test.each([
  ['plain', 'x'.repeat(2.5 * MEGABYTE)],
  ['accented', 'ã'.repeat(1.2 * MEGABYTE)],
  ['full of emojis', `a${'😀'.repeat(0.6 * MEGABYTE)}`],
])('a %s text that no television could read back in one piece comes back whole', async (_, long) => {
  await text.write(long);
  expect(await text.read()).toBe(long);
  await text.remove();
  expect(storage.entries.size).toBe(0);
});

test('a text takes the room of the one before, however each is stored', async () => {
  for (const megabytes of [5, 1.9, 4.5, 5, 1]) {
    const next = 'x'.repeat(megabytes * MEGABYTE);
    await text.write(next);
    expect(await text.read()).toBe(next);
  }
  expect([...storage.entries.values()].join('')).toHaveLength(MEGABYTE);
});
