/*
 * Checks when the television restarts a silent player and when it lets one back to the front. Fake
 * timers let hours pass at once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { PACKAGE_NAME } from './PackageInstaller';
import { TelevisionSystem } from './TelevisionSystem';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a player that falls silent in front is restarted, and one behind something else is left alone', () => {
  const television = new TelevisionSystem();
  const events: string[] = [];
  television.subscribe(({ event }) => events.push(event));
  // This beat would lead to a restart after 90 seconds. The one from behind, at 60 seconds,
  // cancels it, so the hour that follows stays quiet.
  television.watchdog.beat(true);
  vi.advanceTimersByTime(60_000);
  television.watchdog.beat(false);
  vi.advanceTimersByTime(3_600_000);
  expect(events).toEqual([]);
  television.watchdog.beat(true);
  // One restart in a whole hour: the watchdog waits for another beat before it counts again.
  vi.advanceTimersByTime(3_600_000);
  expect(events).toEqual(['RESTART']);
});

test('a player that wants to the front gets there unless somebody refuses it, or the television sleeps', () => {
  const television = new TelevisionSystem();
  const returnFrom = (scene: 'home' | 'standby') => {
    television.show(scene);
    television.openApplication(PACKAGE_NAME);
    return television.scene;
  };
  expect(returnFrom('home')).toBe('player');
  expect(returnFrom('standby')).toBe('standby');
  // Refusal is tried from 'home', where the return worked before, so only this switch can explain
  // the difference.
  television.letsPlayerReturn = false;
  expect(returnFrom('home')).toBe('home');
});
