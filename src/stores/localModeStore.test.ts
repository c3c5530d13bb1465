import { beforeEach, expect, test, vi } from 'vitest';

import { current as device } from '../platform/current';
import {
  configurePairingHistoryProvider,
  getAppMode,
  shouldConnectToBackend,
  useLocalModeStore,
  type AppMode,
} from './localModeStore';

const KEY = '@quenvaris:app_mode';
const NEW = { authenticated: false, userId: null, token: ' ' };
const PAIRED = { authenticated: false, userId: null, token: 'jwt' };

const { hydrate, setMode, resetMode } = useLocalModeStore.getState();

beforeEach(() => {
  device.reset();
  useLocalModeStore.setState(useLocalModeStore.getInitialState(), true);
  configurePairingHistoryProvider(() => NEW);
});

test.each<[string | null, typeof NEW | typeof PAIRED, AppMode, boolean]>([
  [null, NEW, 'unset', false],
  [null, PAIRED, 'account', true],
  ['kiosk', PAIRED, 'account', true],
  ['local', PAIRED, 'local', false],
  ['unset', PAIRED, 'unset', true],
  ['account', NEW, 'account', true],
])(
  'a screen with the stored mode %s and the history %o is in mode "%s"',
  async (stored, history, mode, mayConnect) => {
    if (stored !== null) device.storage.entries.set(KEY, stored);
    configurePairingHistoryProvider(() => history);
    expect(shouldConnectToBackend()).toBe(false);
    await hydrate();
    expect([getAppMode(), shouldConnectToBackend()]).toEqual([mode, mayConnect]);
    expect(device.storage.entries.get(KEY) ?? null).toBe(stored);
  },
);

test('a choice made while the stored one is read stands, and outlives a restart', async () => {
  device.storage.entries.set(KEY, 'local');
  const hydrating = hydrate();
  await Promise.all([setMode('account'), hydrating]);
  expect(getAppMode()).toBe('account');
  expect(device.storage.entries.get(KEY)).toBe('account');
  await resetMode();
  expect([getAppMode(), device.storage.entries.has(KEY)]).toEqual(['unset', false]);
});

test('a storage that recovers brings the chosen mode back; until then the screen can be reached from afar', async () => {
  vi.useFakeTimers();
  device.storage.entries.set(KEY, 'local');
  device.storage.fail('get');
  configurePairingHistoryProvider(() => {
    throw new Error('store');
  });
  const hydrating = hydrate();
  await vi.advanceTimersByTimeAsync(5_000);
  await hydrating;
  expect([getAppMode(), shouldConnectToBackend()]).toEqual(['account', true]);
  device.storage.heal();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(getAppMode()).toBe('local');
  vi.useRealTimers();
});

test('a choice that the storage refuses outlives a restart all the same', async () => {
  vi.useFakeTimers();
  device.storage.entries.set(KEY, 'local');
  device.storage.fail('set', { times: 3 });
  await setMode('account');
  expect(device.storage.entries.get(KEY)).toBe('local');
  await vi.advanceTimersByTimeAsync(60_000);
  expect(device.storage.entries.get(KEY)).toBe('account');
  vi.useRealTimers();
});
