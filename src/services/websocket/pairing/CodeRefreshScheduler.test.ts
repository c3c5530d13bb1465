import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { CodeRefreshScheduler } from './CodeRefreshScheduler';
import { linkedScreen } from '../testing/linkedScreen';

beforeEach(() => {
  vi.useFakeTimers();
});

afterEach(() => {
  vi.useRealTimers();
});

function setUp() {
  const { screen, link, timers } = linkedScreen();
  screen.isAuthenticated = false;
  const regenerate = vi.fn(async () => '123456');
  const onCodeRegenerated = vi.fn();
  const lookForPairing = async () => undefined;
  const renewal = { lookForPairing, regenerate, onCodeRegenerated };
  const scheduler = new CodeRefreshScheduler(link, screen, timers, renewal);
  scheduler.start();
  return { scheduler, screen, link, regenerate, onCodeRegenerated };
}

test('replaces the code after 270 s, and tries every 30 s until that succeeds', async () => {
  const { scheduler, link, regenerate, onCodeRegenerated } = setUp();
  link.isConnected = false;
  regenerate.mockRejectedValueOnce(new Error('refused'));
  await vi.advanceTimersByTimeAsync(270_000 + 30_000);
  expect(regenerate).not.toHaveBeenCalled();

  link.isConnected = true;
  await vi.advanceTimersByTimeAsync(30_000);
  expect(regenerate).toHaveBeenCalledTimes(1);
  expect(onCodeRegenerated).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(30_000);
  expect(onCodeRegenerated.mock.calls).toEqual([['123456']]);
  expect(scheduler.isActive()).toBe(false);
});

test.each<[string, (setting: ReturnType<typeof setUp>) => void]>([
  ['is paired', ({ screen }) => (screen.isAuthenticated = true)],
  ['makes a connection', ({ link }) => (link.connection = { phase: 'open', attempts: 1, id: null })],
])('ends the cycle when the screen %s', async (_, happen) => {
  const setting = setUp();
  happen(setting);
  await vi.advanceTimersByTimeAsync(270_000);
  expect(setting.regenerate).not.toHaveBeenCalled();
  expect(setting.scheduler.isActive()).toBe(false);
});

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
