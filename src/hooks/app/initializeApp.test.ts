import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { Television } from '../../stores/tv/testing/Television';

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5) });
});

afterEach(() => {
  vi.useRealTimers();
});

test('the connection follows the choice between an account and a phone', async () => {
  const tv = new Television();
  await tv.start();
  const { useLocalModeStore } = await import('../../stores/localModeStore');
  await useLocalModeStore.getState().setMode('local');
  await tv.pass(60_000);
  const { requests } = tv.device.server;
  const before = requests.length;
  await tv.pass(3_600_000);
  expect(tv.server.connections()).toHaveLength(0);
  expect(requests.slice(before).map(({ url }) => url)).toEqual([]);
  await useLocalModeStore.getState().setMode('account');
  await tv.pass(10_000);
  expect(tv.state.connected).toBe(true);
  expect(tv.showsGoodCode).toBe(true);
});

test('a phone can’t send anything to a server that has outlived its logic', async () => {
  const tv = new Television();
  const stop = vi.fn(async () => undefined);
  Object.assign(tv.device.nativeServices.provided, { LocalUploadServer: { stop } });
  await tv.start();
  expect(stop).toHaveBeenCalledOnce();
});

test('a technician at work is not shut out by a restart of the logic', async () => {
  const tv = new Television();
  await tv.start();
  await tv.pair();
  tv.state._handleWebSocketMessage({ type: 'tv_maintenance_mode', data: {} });
  await tv.restart();
  const { isMaintenanceModeActive } = await import('../../services/deviceControl/maintenanceMode');
  expect(isMaintenanceModeActive()).toBe(true);
});

test('what a screen goes through without a network is in its log at the return', async () => {
  const tv = new Television();
  await tv.start();
  await tv.pair();
  tv.loseNetwork();
  await tv.restart();
  await tv.pass(5 * 60_000);
  tv.findNetwork();
  await tv.pass(5 * 60_000);
  const uploads = tv.device.server.requests.filter(({ url }) => url.endsWith('/logs/batch'));
  expect(JSON.stringify(uploads).includes('Erro de conexão WebSocket')).toBe(true);
});

test('the screen stays awake, and is watched over, whatever its storage does', async () => {
  const tv = new Television();
  const ensureWatchdogScheduled = vi.fn(async () => undefined);
  tv.device.nativeServices.provided.AppHeartbeat = { ensureWatchdogScheduled };
  tv.device.storage.hang('get');
  // Started behind another application, a screen can't ask for it yet.
  vi.spyOn(tv.device.keepAwake, 'acquire').mockRejectedValueOnce(new Error('no window'));
  tv.device.applicationState.current = 'background';
  tv.device.intents.refusesReturn = true;
  await tv.start();
  expect(ensureWatchdogScheduled).toHaveBeenCalled();
  expect(tv.device.keepAwake.isLit).toBe(false);
  tv.device.applicationState.change('active');
  await tv.pass(0);
  expect(tv.device.keepAwake.isLit).toBe(true);
});

test('a start that finds neither its login nor a network connects by itself with both, and once', async () => {
  const tv = new Television();
  await tv.start();
  await tv.pair();
  const { userId } = tv.state;
  tv.loseNetwork();
  const next = tv.device.restart();
  const { storage, secureStorage, files } = next;
  storage.fail('get');
  secureStorage.fail('get');
  files.fail('readText');
  vi.spyOn(tv.device, 'restart').mockReturnValue(next);
  await tv.restart();
  expect(tv.state).toMatchObject({ authenticated: false, connected: false });
  [storage, secureStorage, files].forEach((place) => place.heal());
  tv.findNetwork();
  await tv.pass(60_000);
  expect(tv.state).toMatchObject({ authenticated: true, userId, connected: true });
  expect(tv.server.connections()).toHaveLength(1);
});
