import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { PostUpdateGrace } from '../restart/PostUpdateGrace';
import { StuckStateWatchdog } from './StuckStateWatchdog';

beforeEach(() => {
  vi.useFakeTimers();
});

afterEach(() => {
  vi.useRealTimers();
});

function watch(operationalState: string, isConnected = true) {
  const screen = {
    isAuthenticated: true,
    isConnected,
    activity: { operationalState, currentMediaId: null, isPlaying: false },
    requestReconnect: vi.fn(),
    factoryReset: vi.fn(async () => undefined),
  };
  const grace = new PostUpdateGrace();
  const watchdog = new StuckStateWatchdog(screen, grace);
  const after = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms);
    return [screen.requestReconnect.mock.calls.length, screen.factoryReset.mock.calls.length];
  };
  return { screen, grace, watchdog, after };
}

test('a screen that stays stuck after its pairing is reconnected, and at last reset', async () => {
  const { watchdog, after } = watch('CONNECTING');
  watchdog.startStuckStateWatchdog();
  expect(await after(30_000)).toEqual([1, 0]);
  expect(await after(30_000)).toEqual([1, 1]);
});

test('a screen that is well at the first look is left in peace', async () => {
  const { watchdog, screen, after } = watch('IDLE');
  watchdog.startStuckStateWatchdog();
  await after(30_000);
  screen.activity.operationalState = 'CONNECTING';
  expect(await after(600_000)).toEqual([0, 0]);
});

test('a screen without a connection keeps its account: it would find no way to another', async () => {
  const { watchdog, after } = watch('CONNECTING', false);
  watchdog.startStuckStateWatchdog();
  expect(await after(600_000)).toEqual([2, 0]);
});

test('just after an update the screen gets more time, and no reset within the first minutes', async () => {
  const { watchdog, grace, after } = watch('CONNECTING');
  grace.markPostOTABoot();
  watchdog.startStuckStateWatchdog();
  expect(await after(119_000)).toEqual([0, 0]);
  expect(await after(180_000)).toEqual([1, 0]);
  grace.markPostOTABoot();
  expect(await after(10_000)).toEqual([2, 0]);
});
