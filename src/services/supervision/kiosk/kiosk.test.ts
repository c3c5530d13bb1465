import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { current } from '../../../platform/current';
import { createMemoryDevice } from '../../../platform/memory';
import { isMaintenanceModeActive } from '../../deviceControl/maintenanceMode';
import { AppLifecycleManager, isExpectedBackground } from '../appLifecycle';
import { KioskForegroundEnforcer } from './kioskForegroundEnforcer';
import { openSystemSettings } from '../systemSettingsLauncher';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  current.intents.missing.clear();
  current.applicationState.change('active');
  vi.useRealTimers();
});

test('what pushes the player away again and again is fought three times in ten seconds, and then left alone for thirty', async () => {
  const platform = createMemoryDevice();
  const { applicationState, intents } = platform;
  new KioskForegroundEnforcer(platform, new AppLifecycleManager(applicationState)).start();
  const escapeAfter = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms);
    applicationState.change('background');
    await vi.advanceTimersByTimeAsync(0);
    const isBack = applicationState.current === 'active';
    if (!isBack) applicationState.change('active');
    return isBack;
  };
  const seen: boolean[] = [];
  for (const ms of [0, 2500, 2500, 2400, 2500, 27_000, 500]) seen.push(await escapeAfter(ms));
  expect(seen).toEqual([true, true, true, false, false, false, true]);
  // The return itself can push it away once more.
  expect(await escapeAfter(1000)).toBe(false);
  expect(intents.returns).toBe(4);
});

test('the settings open by whatever name the television knows them', async () => {
  current.intents.missing.add('android.settings.SETTINGS');
  expect(await openSystemSettings()).toBe(true);
  expect(current.intents.opened).toEqual(['android.settings.TV_SETTINGS']);
  expect([isExpectedBackground(), isMaintenanceModeActive()]).toEqual([true, true]);
  current.applicationState.change('active');
  expect(await openSystemSettings()).toBe(true);
  expect(current.intents.opened.slice(1)).toEqual(['android.settings.TV_SETTINGS']);
});

test('settings that can’t be opened leave no door open', async () => {
  for (const name of ['SETTINGS', 'TV_SETTINGS', 'SYSTEM_SETTINGS', 'HOME_SETTINGS']) {
    current.intents.missing.add(`android.settings.${name}`);
  }
  current.intents.missing.add('own settings');
  expect(await openSystemSettings()).toBe(false);
  expect([isExpectedBackground(), isMaintenanceModeActive()]).toEqual([false, false]);
});
