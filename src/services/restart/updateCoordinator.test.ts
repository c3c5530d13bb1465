import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { UpdateCoordinator } from './updateCoordinator';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('the more urgent flow takes the lock over, and the one that lost it can no longer free it', () => {
  const lock = new UpdateCoordinator();
  expect(lock.acquire('scheduled_reload')).toEqual({ acquired: true });
  expect(lock.acquire('ota')).toEqual({ acquired: true });
  expect(lock.acquire('native')).toEqual({ acquired: true });
  lock.release('ota');
  expect(lock.acquire('ota')).toEqual({
    acquired: false,
    heldBy: 'native',
    reason: "update 'native' já em andamento",
  });
  lock.release('native');
  expect(lock.holder()).toBeNull();
});

test('a lease lapses by itself, whatever becomes of the date, unless its holder renews it', () => {
  const lock = new UpdateCoordinator();
  lock.acquire('ota');
  vi.advanceTimersByTime(250_000);
  vi.setSystemTime(0);
  lock.acquire('ota');
  vi.advanceTimersByTime(299_999);
  expect(lock.acquire('scheduled_reload').acquired).toBe(false);
  vi.advanceTimersByTime(1);
  expect(lock.acquire('scheduled_reload').acquired).toBe(true);
});
