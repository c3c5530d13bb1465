import { beforeEach, expect, test, vi } from 'vitest';

import { createMemoryDevice } from '../../platform/memory';
import { MaintenanceMode } from './maintenanceMode';

const MINUTE = 60_000;

beforeEach(() => {
  vi.useFakeTimers({ now: 1_000_000 });
  return () => vi.useRealTimers();
});

test('the end of a window only moves later, and the window ends by itself', async () => {
  const { storage } = createMemoryDevice();
  const mode = new MaintenanceMode(storage);
  const seen: boolean[] = [];
  mode.subscribe(({ active }) => seen.push(active));

  mode.enter({ durationMs: 30 * MINUTE, source: 'server', reason: 'visit' });
  mode.enter({ durationMs: 5 * MINUTE, source: 'adb_auto' });
  expect(mode.remainingMs()).toBe(30 * MINUTE);
  expect(mode.state()).toMatchObject({ source: 'adb_auto', reason: 'visit' });
  expect(mode.state()).toBe(mode.state());

  mode.enter({ durationMs: 120 * MINUTE });
  expect(mode.remainingMs()).toBe(60 * MINUTE);

  await vi.advanceTimersByTimeAsync(60 * MINUTE);
  expect(mode.isActive()).toBe(false);
  expect(seen).toEqual([false, true, true, true, false]);
  expect(storage.entries.size).toBe(0);
});

test('an open window survives a reload of the logic, an ended one does not', async () => {
  const { storage } = createMemoryDevice();
  new MaintenanceMode(storage).enter({ durationMs: 10 * MINUTE, reason: 'visit' });
  await vi.advanceTimersByTimeAsync(4 * MINUTE);

  const reloaded = new MaintenanceMode(storage);
  await reloaded.hydrate();
  expect(reloaded.remainingMs()).toBe(6 * MINUTE);

  await vi.advanceTimersByTimeAsync(6 * MINUTE);
  const later = new MaintenanceMode(storage);
  await later.hydrate();
  expect(later.isActive()).toBe(false);

  vi.setSystemTime(1000 * MINUTE);
  reloaded.enter({ durationMs: 10 * MINUTE });
  vi.setSystemTime(100 * MINUTE);
  const afterClockChange = new MaintenanceMode(storage);
  await afterClockChange.hydrate();
  expect(afterClockChange.isActive()).toBe(false);
});

test.each([10, -10])('a window keeps its length when the date is set by %i days', async (days) => {
  vi.setSystemTime(Date.UTC(2026, 0, 5));
  const { storage } = createMemoryDevice();
  const mode = new MaintenanceMode(storage);
  mode.enter({ durationMs: 30 * MINUTE });
  vi.setSystemTime(Date.now() + days * 24 * 60 * MINUTE);
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(mode.remainingMs()).toBe(29 * MINUTE);
  expect(mode.state().until).toBe(Date.now() + 29 * MINUTE);

  const reloaded = new MaintenanceMode(storage);
  await reloaded.hydrate();
  expect(reloaded.remainingMs()).toBe(29 * MINUTE);
  await vi.advanceTimersByTimeAsync(29 * MINUTE);
  expect(mode.isActive()).toBe(false);
});

test.each(['ended', 'opened'])(
  'a window that is %s while the disk is busy counts for more than what it tells late',
  async (what) => {
    const { storage } = createMemoryDevice();
    new MaintenanceMode(storage).enter({ durationMs: 50 * MINUTE });
    await vi.advanceTimersByTimeAsync(0);
    storage.fail('get');
    storage.fail('set', { times: 1 });
    const mode = new MaintenanceMode(storage);
    void mode.hydrate();
    await vi.advanceTimersByTimeAsync(1000);
    if (what === 'ended') mode.exit();
    else mode.enter({ durationMs: 20 * MINUTE });
    storage.heal();
    await vi.advanceTimersByTimeAsync(2 * MINUTE);
    const expectedMs = what === 'ended' ? 0 : 18 * MINUTE;
    expect(mode.remainingMs()).toBe(expectedMs);
    const reloaded = new MaintenanceMode(storage);
    await reloaded.hydrate();
    expect(reloaded.remainingMs()).toBe(expectedMs);
  },
);
