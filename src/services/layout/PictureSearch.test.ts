import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { sleep } from '../../lib/sleep';
import { PictureSearch } from './PictureSearch';

const URL = 'https://cdn.example.com/pao.jpg';
const FILE = 'file:///cache/pao.jpg';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A cache that takes its time for each answer; the last one is for all that follow. */
function search(...answers: { file: string | null; afterMs: number }[]) {
  const found: (string | null)[] = [];
  const damaged: boolean[] = [];
  let asked = 0;
  const picture = new PictureSearch(URL, (uri) => found.push(uri), {
    ensureImageCached: async (_url, options) => {
      damaged.push(options?.isDamaged ?? false);
      const answer = answers[Math.min(asked++, answers.length - 1)];
      await sleep(answer?.afterMs ?? 0);
      return answer?.file ?? null;
    },
  });
  return { picture, found, damaged, asked: () => asked };
}

const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000);

test('what is on the disk never comes over the network', async () => {
  const { picture, found, asked } = search({ file: FILE, afterMs: 50 });
  await pass(3600);
  picture.retryNow();
  await pass(10);
  expect([found, asked()]).toEqual([[FILE], 1]);
});

test('a new picture shows from its address until it is stored', async () => {
  const { found } = search({ file: FILE, afterMs: 5000 });
  await pass(1);
  expect(found).toEqual([URL]);
  await pass(5);
  expect(found).toEqual([URL, FILE]);
});

test('a picture that an outage kept away comes by itself, and at once when the connection returns', async () => {
  const lost = { file: null, afterMs: 0 };
  const waiting = search(lost, lost, { file: FILE, afterMs: 0 });
  await pass(0);
  waiting.picture.reject(URL);
  expect(waiting.found).toEqual([URL, null]);
  await pass(60);
  expect(waiting.found.at(-1)).toBe(FILE);

  const { picture, found, asked } = search(lost);
  await pass(3600);
  expect(asked()).toBeLessThan(25);
  picture.retryNow();
  await pass(0);
  const attempts = asked();
  picture.end();
  found.length = 0;
  await pass(3600);
  expect([asked(), found]).toEqual([attempts, []]);
});

test('a damaged file gives way to the address, until the cache has another one', async () => {
  const { picture, found, damaged } = search({ file: FILE, afterMs: 0 });
  await pass(0);
  picture.reject(FILE);
  expect(found).toEqual([FILE, URL]);
  await pass(60);
  expect(found.at(-1)).toBe(FILE);
  expect(damaged).toEqual([false, true]);
});
