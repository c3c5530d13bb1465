/*
 * Whole lives of a television are played through here: pairing, removal from the account, and an
 * installation reported after a restart. Each test acts through the server, the device or the
 * store, lets time pass on a fake clock, and then compares what the screen holds with what the
 * server has heard. Restarts matter most, since they show what was really stored or really
 * forgotten.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { sleep } from '../../lib/sleep';
import { Television } from './testing/Television';

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5, 12) });
});

afterEach(() => {
  vi.useRealTimers();
});

test('a new screen shows a code, is paired by it, and stays so after a restart', async () => {
  const tv = new Television();
  await tv.start();
  expect(tv.state).toMatchObject({ connected: true, authenticated: false, tvState: 'waiting_pairing' });
  expect(tv.state.pairingCode).toMatch(/^\d{6}$/);

  await tv.pair();
  expect(tv.state).toMatchObject({ authenticated: true, pairingCode: '' });

  const { tvId } = tv.state;
  await tv.restart();
  expect(tv.state).toMatchObject({ connected: true, authenticated: true, tvId });
  // Asked of the server as well, because the store's own `authenticated` could come from the
  // stored login alone.
  expect(tv.server.connections(tvId)[0]?.isAuthenticated).toBe(true);
});

test('a screen removed on the dashboard forgets its account for good and shows a new code', async () => {
  const tv = new Television();
  await tv.start();
  await tv.pair();
  const { tvId, token, userId } = tv.state;
  // Leaves a recognisable text in the device's memory, so that the removal has more to clear than
  // the login itself.
  tv.state._webSocketService?.sendStatusNotification('ONLINE', 'still-held');
  await tv.pass(2000);
  tv.device.files.put('file:///data/documents/pair_code.txt', 'code-of-an-old-version');
  const traces = [tvId, token, userId, 'refreshToken', 'still-held', 'code-of-an-old-version'].map(String);
  // First proves that each trace can be found. Without this the same search after the removal
  // would pass even if it looked in the wrong place.
  expect(traces.filter((trace) => !tv.memory.includes(trace))).toEqual([]);

  tv.server.remove(tvId);
  await tv.pass(30_000);
  expect(tv.state).toMatchObject({ connected: true, tvState: 'waiting_pairing', removalInProgress: false });
  expect(tv.state).toMatchObject({ authenticated: false, token: null, userId: null, medias: [] });
  expect(tv.showsGoodCode).toBe(true);
  // With an empty list there is nothing to move to, and the index must stay at 0.
  tv.state.nextMedia();
  expect(tv.state.currentMediaIndex).toBe(0);
  expect(traces.filter((trace) => tv.memory.includes(trace))).toEqual([]);

  await tv.restart();
  expect(tv.state).toMatchObject({ connected: true, authenticated: false, tvState: 'waiting_pairing' });
  // The old `tvId` is among the traces that have to go, so the screen comes back under a new one.
  expect(tv.state.tvId).not.toBe(tvId);
  expect(tv.showsGoodCode).toBe(true);
});

test('after a restart the server hears how an installation went, and what the radio has', async () => {
  const tv = new Television();
  await tv.start();
  await tv.pair();
  const payload = {
    version: '2.0.0',
    versionCode: 2,
    abi: 'universal',
    url: 'https://media.quenvaris.com/tv.apk',
    signatureSha256: 'a5',
  };
  const pending = { payload, phase: 'installing', savedAt: Date.now(), attempts: 1 };
  // The note of an installation under way, for `versionCode` 2. The module below reports 2 as the
  // running version, so the start can conclude that it went well: 'installed'.
  tv.device.storage.entries.set('@quenvaris/native_update_pending', JSON.stringify(pending));
  tv.device.nativeServices.provided.NativeUpdateModule = {
    getInstallCapabilities: async () => ({
      currentVersionCode: 2,
      signatureSha256: 'a5',
      supportedAbis: ['armeabi-v7a'],
      canSilentInstall: true,
      isDeviceOwner: true,
    }),
    installApk: async () => null,
  };
  const radioStates = tv.heard('radio_state').length;
  // The first start after it has no network, and ends with the plug.
  tv.loseNetwork();
  // Offline, this start can't deliver the outcome, so the outcome has to survive until the next
  // one.
  await tv.restart();
  tv.findNetwork();
  const next = tv.device.restart();
  const get = next.storage.get.bind(next.storage);
  vi.spyOn(next.storage, 'get').mockImplementation(async (key) => {
    // Each read takes 300 ms, which gives the connection a chance to be ready before the stored
    // note has been read.
    await sleep(300);
    return get(key);
  });
  vi.spyOn(tv.device, 'restart').mockReturnValue(next);
  await tv.restart();
  await tv.pass(60_000);
  // The array must match in length too: the outcome is reported exactly once, despite two starts.
  expect(tv.heard('native_update_status').map(({ data }) => data)).toMatchObject([
    { phase: 'installed', versionCode: 2 },
  ]);
  expect(tv.heard('radio_state').length).toBeGreaterThan(radioStates);
  const types = tv.server.notebook.notes.map(({ message }) => message.type);
  // Compares the first status with the last 'authenticate', so no status may have been sent before
  // the screen had said who it is.
  expect(types.indexOf('native_update_status')).toBeGreaterThan(types.lastIndexOf('authenticate'));
});
