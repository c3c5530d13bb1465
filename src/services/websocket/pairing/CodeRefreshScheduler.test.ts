import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { CodeRefreshScheduler } from './CodeRefreshScheduler';
import { TimerManager } from '../TimerManager';

beforeEach(() => {
  vi.useFakeTimers();
});

afterEach(() => {
  vi.useRealTimers();
});

function setUp() {
  const screen = { isReconnecting: false, isConnected: true, isAuthenticated: false };
  const regenerate = vi.fn(async () => '123456');
  const notifyRegenerated = vi.fn();
  const scheduler = new CodeRefreshScheduler({
    timerManager: new TimerManager(),
    isReconnecting: () => screen.isReconnecting,
    isConnected: () => screen.isConnected,
    isAuthenticated: () => screen.isAuthenticated,
    regenerate,
    notifyRegenerated,
  });
  scheduler.start();
  return { scheduler, screen, regenerate, notifyRegenerated };
}

test('replaces the code after 270 s, and tries every 30 s until that succeeds', async () => {
  const { scheduler, screen, regenerate, notifyRegenerated } = setUp();
  screen.isConnected = false;
  regenerate.mockRejectedValueOnce(new Error('refused'));
  await vi.advanceTimersByTimeAsync(270_000 + 30_000);
  expect(regenerate).not.toHaveBeenCalled();

  screen.isConnected = true;
  await vi.advanceTimersByTimeAsync(30_000);
  expect(regenerate).toHaveBeenCalledTimes(1);
  expect(notifyRegenerated).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(30_000);
  expect(notifyRegenerated.mock.calls).toEqual([['123456']]);
  expect(scheduler.isActive()).toBe(false);
});

test.each(['isReconnecting', 'isAuthenticated'] as const)(
  'ends the cycle when the screen %s',
  async (state) => {
    const { scheduler, screen, regenerate } = setUp();
    screen[state] = true;
    await vi.advanceTimersByTimeAsync(270_000);
    expect(regenerate).not.toHaveBeenCalled();
    expect(scheduler.isActive()).toBe(false);
  },
);

test('does not try again once the cycle was ended', async () => {
  const { scheduler, regenerate } = setUp();
  regenerate.mockImplementationOnce(async () => {
    await Promise.resolve();
    scheduler.clear();
    throw new Error('closed');
  });
  await vi.advanceTimersByTimeAsync(270_000);
  expect(regenerate).toHaveBeenCalled();
  expect(scheduler.isActive()).toBe(false);
});
