import { beforeEach, expect, it } from 'vitest';

import { current as device } from '../../platform/current';
import { clearScreenLock, persistScreenLock, restoreScreenLock } from './screenLockPersistence';

const KEY = '@quenvaris:screen_lock';
const DAY = 24 * 3_600_000;
const NOW = 1000 * DAY;

const { storage } = device;
beforeEach(() => device.reset());

it.each([
  { lockedAt: NOW - 7 * DAY, result: { locked: true, expired: false, ageDays: 7 }, isKept: true },
  { lockedAt: NOW + DAY, result: { locked: true, expired: false, ageDays: 0 }, isKept: true },
  { lockedAt: NOW - 8 * DAY, result: { locked: false, expired: true, ageDays: 8 }, isKept: false },
  { lockedAt: NOW - 7 * DAY - 1, result: { locked: false, expired: true }, isKept: false },
])('a lock of $lockedAt is restored as $result', async ({ lockedAt, result, isKept }) => {
  await persistScreenLock(true, lockedAt);
  expect(await restoreScreenLock(NOW)).toMatchObject(result);
  expect(storage.entries.has(KEY)).toBe(isKept);
});

it.each(['{"locked":true}', '{"locked":1,"lockedAt":5}', 'null', '{"lock'])('%s is no lock', async (text) => {
  storage.entries.set(KEY, text);
  expect(await restoreScreenLock(NOW)).toEqual({ locked: false, expired: false, ageDays: 0 });
});

it('the last command counts, also where the storage fails', async () => {
  await Promise.all([persistScreenLock(true, NOW), clearScreenLock()]);
  expect(storage.entries.has(KEY)).toBe(false);

  storage.fail('set');
  storage.fail('get');
  await persistScreenLock(true, NOW);
  expect((await restoreScreenLock(NOW)).locked).toBe(true);
});
