/*
 * Restarts a simulated screen under fake timers and checks what it still has afterwards: its
 * login, its tvId and its playlist. Each test begins with a started and paired Television, then
 * takes away the network, the memory or the login before the store is initialised again. The last
 * test builds a second store directly over persistenceService instead of restarting the screen.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { createMemoryDevice } from '../../../../platform/memory';
import { collectDeviceInfoForBackend } from '../../../../services/device/deviceInfo';
import { persistenceService } from '../../../../services/persistenceService';
import { Television } from '../../testing/Television';
import { createTVStore } from '../../tvStore';

let tv: Television;

beforeEach(async () => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5) });
  tv = new Television();
  await tv.start();
  await tv.pair();
});

afterEach(() => {
  vi.useRealTimers();
});

test('without a network, a paired screen starts with its login and its last playlist', async () => {
  const { tvId, medias } = tv.state;
  expect(medias.length).toBeGreaterThan(1);
  // Index 1 differs from the 0 that restorePlaylist falls back on, so finding it after the restart
  // shows that the position was stored.
  tv.state.goToMedia(1);
  await tv.pass(1000);
  tv.loseNetwork();
  await tv.restart();
  expect(tv.state).toMatchObject({ connected: false, authenticated: true, tvId, currentMediaIndex: 1 });
  expect(tv.state.medias.map(({ id }) => id)).toEqual(medias.map(({ id }) => id));
});

/** But for the mark by which the server knows it again. */
function loseMemory(): void {
  // Has to be read before the device is replaced, since the new one starts with a storage of its
  // own.
  const mark = tv.device.storage.entries.get('@quenvaris:device_bind') ?? '';
  tv.device = createMemoryDevice();
  tv.device.storage.entries.set('@quenvaris:device_bind', mark);
}

test('a screen that is connected before the server knows it again gets its playlist', async () => {
  loseMemory();
  // The slow answer lets the socket open before the pairing is recovered, which is the case where
  // recoverByDevice itself has to start the media sync.
  tv.server.conditions.delayMs = 20_000;
  await tv.restart();
  tv.server.recover();
  // Whoever looks at another application and comes back makes the screen connect.
  tv.device.applicationState.change('background');
  tv.device.applicationState.change('active');
  await tv.pass(20_000);
  expect(tv.state).toMatchObject({ connected: true, authenticated: true });
  expect(tv.state.medias).toHaveLength(5);
});

test('a screen that has lost its login is known to the server by its device, and keeps what it gets', async () => {
  const { tvId } = tv.state;
  loseMemory();
  await tv.restart();
  expect(tv.state).toMatchObject({ connected: true, authenticated: true, tvId });

  // From here on the device is no longer recognised, so the second restart depends on what the
  // first recovery saved.
  vi.spyOn(tv.server.screens, 'recover').mockReturnValue(null);
  tv.server.expireAccessToken(tvId);
  const { token } = tv.state;
  await tv.restart();
  await tv.state.refreshMediasNow('test', true).catch(() => undefined);
  await tv.pass(600_000);
  expect(tv.state).toMatchObject({ connected: true, authenticated: true, tvId });
  expect(tv.state.token).not.toBe(token);
});

test('the old playlist of a screen without a login leaves it free to show a code', async () => {
  const { medias } = tv.state;
  await persistenceService.saveAuthData({
    token: 'header.payload.signature',
    userId: 'owner',
    authenticatedAt: new Date().toISOString(),
  });
  await persistenceService.updateMediaState({ medias, currentMediaIndex: 0, tvState: '', lastUpdated: '' });
  // Clearing the login after the playlist was stored leaves a playlist without an owner, the state
  // under test.
  await persistenceService.clearAuthData();

  const store = createTVStore();
  await store.getState().initialize(collectDeviceInfoForBackend());
  // The playlist is restored without being awaited by the initialisation, so time must pass before
  // the state is read.
  await vi.advanceTimersByTimeAsync(1000);
  expect(store.getState()).toMatchObject({ authenticated: false, tvState: 'initializing' });
  expect(store.getState().medias).toHaveLength(medias.length);
});
