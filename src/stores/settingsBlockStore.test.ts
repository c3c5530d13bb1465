import { beforeEach, expect, test } from 'vitest';

import { current as device } from '../platform/current';
import type { TVKeyEventModule } from '../platform';
import { useSettingsBlockStore } from './settingsBlockStore';

const KEY = '@quenvaris/settings_block';
const SECURE = { isBlockingEnabled: true, isSystemSettingsBlocked: true, blockedKeys: [] };

let calls: string[] = [];
let isBroken = false;

/** Notes what it is asked to do. */
const keyService = () =>
  new Proxy({} as TVKeyEventModule, {
    get: (_, name) => async (key?: string) => {
      if (isBroken) throw new Error('quebrou');
      calls.push([name, key].filter(Boolean).join(' '));
    },
  });

beforeEach(() => {
  calls = [];
  device.reset();
  device.nativeServices.provided.TVKeyEventModule = keyService();
  useSettingsBlockStore.setState(useSettingsBlockStore.getInitialState(), true);
});

const start = async (stored?: string) => {
  if (stored !== undefined) device.storage.entries.set(KEY, stored);
  await useSettingsBlockStore.getState().initialize();
  const { isBlockingEnabled, isSystemSettingsBlocked, blockedKeys, isLoading } =
    useSettingsBlockStore.getState();
  expect(isLoading).toBe(false);
  return { isBlockingEnabled, isSystemSettingsBlocked, blockedKeys };
};

const stored = () => JSON.parse(device.storage.entries.get(KEY) ?? 'null') as unknown;

test.each([undefined, '{}', '{"isBlock', '7', '"x"', '[]', 'null', '{"isBlockingEnabled":"no"}', '[1]'])(
  'a screen whose record is %s gets the settings keys blocked',
  async (text) => {
    expect(await start(text)).toEqual(SECURE);
    expect(calls).toEqual(['blockSystemSettings']);
    expect(stored()).toEqual(SECURE);
  },
);

test('a later start blocks what was blocked, in its order, and nothing else', async () => {
  const record = { isBlockingEnabled: true, blockedKeys: ['menu', 'guide'] };
  expect(await start(JSON.stringify(record))).toEqual({ ...record, isSystemSettingsBlocked: false });
  expect(calls).toEqual(['enableBlocking', 'blockKey menu', 'blockKey guide']);
  calls = [];
  await start('{"isBlockingEnabled":false}');
  expect(calls).toEqual([]);
});

test('a change is kept when the service has made it', async () => {
  await start();
  const { blockKey, unblockSystemSettings, clearBlockedKeys, reset } = useSettingsBlockStore.getState();
  expect([await blockKey('menu'), await blockKey('menu'), await unblockSystemSettings()]).toEqual([
    true,
    true,
    true,
  ]);
  const changed = { isBlockingEnabled: true, isSystemSettingsBlocked: false, blockedKeys: ['menu'] };
  expect(stored()).toEqual(changed);
  isBroken = true;
  expect(await clearBlockedKeys()).toBe(false);
  expect([stored(), useSettingsBlockStore.getState().error]).toEqual([changed, 'quebrou']);
  isBroken = false;
  await reset();
  expect(stored()).toEqual(SECURE);
});

test('without the key service nothing is stored, and the sequences still work', async () => {
  delete device.nativeServices.provided.TVKeyEventModule;
  expect(await start()).toEqual(SECURE);
  expect(await useSettingsBlockStore.getState().disableBlocking()).toBe(false);
  expect(stored()).toBeNull();
});
