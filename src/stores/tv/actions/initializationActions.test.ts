/*
 * Checks the store's start-up, login loading and reset under a fake clock. Tests of the stored
 * login seed the persistence service and use a bare store, while those about connections use a
 * Television, which brings a screen and a server whose connections can be counted. The clock
 * stands still unless it is moved on purpose, so cooldowns and suppression windows can be checked
 * exactly.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { current as device } from '../../../platform/current';
import { collectDeviceInfoForBackend } from '../../../services/device/deviceInfo';
import { httpService } from '../../../services/http/httpService';
import { tvIdentityManager } from '../../../services/identity/tvIdentityManager';
import { persistenceService } from '../../../services/persistenceService';
import { Television } from '../testing/Television';
import { createTVStore } from '../tvStore';

const LOGIN = {
  token: 'header.payload.signature',
  userId: 'owner',
  tvId: 'tv_1',
  authenticatedAt: '2026-01-01T00:00:00.000Z',
};

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5) });
  device.reset();
});

afterEach(() => {
  vi.useRealTimers();
});

test('overlapping loads of the stored login read it once and bring it to the store and the HTTP client', async () => {
  await persistenceService.saveAuthData(LOGIN);
  await persistenceService.savePriceTableData('price_table', null, null);
  const store = createTVStore();
  const read = vi.spyOn(persistenceService, 'getAuthData');
  // A failing price table must not spoil the login: the loads below still give true.
  store.setState({ hydratePriceTableFromCache: () => Promise.reject(new Error('no table')) });

  const load = () => store.getState().loadPersistedAuthData();
  expect(await Promise.all([load(), load(), load()])).toEqual([true, true, true]);
  // Three callers, one read: the calls made while the first load runs share its result.
  expect(read).toHaveBeenCalledOnce();
  expect(store.getState()).toMatchObject({
    authenticated: true,
    token: LOGIN.token,
    userId: 'owner',
    tvId: 'tv_1',
    tvState: 'paired',
    configMode: 'price_table',
  });
  expect(httpService.getAuthToken()).toBe(LOGIN.token);
});

test('a stored login stays where it is while the screen is being removed from its account', async () => {
  await persistenceService.saveAuthData(LOGIN);
  const store = createTVStore();
  const load = () => store.getState().loadPersistedAuthData();
  const remove = () => store.setState({ _suppressPersistedAuthHydrationUntil: Date.now() + 15_000 });

  // Called before the window opens, this load must still give false, because the store is asked
  // again once the storage has answered.
  const alreadyReading = load();
  remove();
  expect(await alreadyReading).toBe(false);
  expect(await load()).toBe(false);
  expect(store.getState()).toMatchObject({ authenticated: false, token: null });
  // The clock now stands exactly at the end of the window, which no longer counts as inside it.
  await vi.advanceTimersByTimeAsync(15_000);
  expect(await load()).toBe(true);
});

test('a screen that is initialised again goes on with one connection, and stays paired meanwhile', async () => {
  const tv = new Television();
  await tv.start();
  await tv.pair();
  const again = tv.state.initialize(collectDeviceInfoForBackend());
  // The call before has set _isInitializing ahead of its first await, so this one returns without
  // building a second set of services.
  const ignored = tv.state.initialize(collectDeviceInfoForBackend());
  await Promise.all([again, ignored]);
  expect(tv.state).toMatchObject({ authenticated: true, _isInitializing: false });
  expect(['paired', 'playing']).toContain(tv.state.tvState);

  tv.state.requestReconnect('again', { immediate: true });
  await tv.pass(10_000);
  expect(tv.state).toMatchObject({ connected: true, authenticated: true });
  expect(tv.server.connections()).toHaveLength(1);
});

test('the late end of a replaced connection says nothing about the new one', async () => {
  const tv = new Television();
  await tv.start();
  const { sockets } = tv.device;
  // Closing a socket no longer reports its end by itself, so the test can let the end come late,
  // after the next socket is there.
  sockets.closeAtOnce = false;
  Object.assign(tv.device, { openSocket: sockets.open });
  const connectAnew = async () => {
    await tv.state.initialize(collectDeviceInfoForBackend());
    // No time passes between the two rounds and the reason is the same, so the usual cooldown
    // would drop the second request.
    tv.state.requestReconnect('anew', { cooldownMs: 0 });
    sockets.newest.accept();
    return sockets.newest;
  };
  const replaced = await connectAnew();
  const current = await connectAnew();
  expect(current).not.toBe(replaced);
  replaced.end(1006);
  expect(tv.state.connected).toBe(true);
  current.end(1006);
  expect(tv.state.connected).toBe(false);
});

test('an initialisation that fails says so and can be repeated', async () => {
  // Fails once only, so the second initialize() gets a real identity; it also shows that the busy
  // flag was released.
  vi.spyOn(tvIdentityManager, 'getOrCreate').mockRejectedValueOnce(new Error('no identity'));
  const store = createTVStore();
  await store.getState().initialize(collectDeviceInfoForBackend());
  expect(store.getState()).toMatchObject({
    error: 'Erro na inicialização',
    tvState: 'error',
    _isInitializing: false,
  });
  await store.getState().initialize(collectDeviceInfoForBackend());
  expect(store.getState()).toMatchObject({ error: null, tvState: 'initializing' });
});

test('reset logs the screen out, here and at the HTTP client, and keeps its identity', async () => {
  const tv = new Television();
  await tv.start();
  await tv.pair();
  const { tvId } = tv.state;
  await tv.state.reset();
  // Leaves time for a closed connection to be opened again by mistake, which the count below would
  // show.
  await tv.pass(1000);
  expect(tv.state).toMatchObject({ connected: false, authenticated: false, token: null, medias: [], tvId });
  expect(tv.server.connections()).toHaveLength(0);
});
