/*
 * What a screen still knows after a start is tested here, with slow or failing disks, a lost
 * network and repeated initialisation. The first tests work on a bare store and the persistence
 * service; the later ones drive a whole `Television` through pairing and restart. Faults are set
 * on the device or the server, time is moved by hand with `pass`, and the result is read from the
 * store, the server or the text on the screen.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { sleep } from '../../../lib/sleep';
import { current as device } from '../../../platform/current';
import { collectDeviceInfoForBackend } from '../../../services/device/deviceInfo';
import { screen } from '../../../services/screen';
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

test('overlapping loads of the stored login read it once and bring it to the store and the services', async () => {
  await persistenceService.saveAuthData(LOGIN);
  // The store begins with `configMode` 'playlist', so the 'price_table' expected below can only
  // come from what is stored.
  await persistenceService.savePriceTableData('price_table', null, null);
  const store = createTVStore();
  const read = vi.spyOn(persistenceService, 'getAuthData');

  const load = () => store.getState().loadPersistedAuthData();
  // Three callers join one flight: each gets true, while the storage is read once.
  expect(await Promise.all([load(), load(), load()])).toEqual([true, true, true]);
  expect(read).toHaveBeenCalledOnce();
  expect(store.getState()).toMatchObject({
    ...withoutDate(LOGIN),
    tvState: 'paired',
    configMode: 'price_table',
  });
  expect(screen).toMatchObject({ isAuthenticated: true, token: LOGIN.token });
});

test('a stored login stays where it is while the screen is being removed from its account', async () => {
  await persistenceService.saveAuthData(LOGIN);
  const store = createTVStore();
  const loading = store.getState().loadPersistedAuthData();
  // Set after the load has begun and before it ends, so a check made only at the beginning of the
  // load would miss it.
  store.setState({ removalInProgress: true });
  expect(await loading).toBe(false);
  expect(store.getState()).toMatchObject({ authenticated: false, token: null });
});

test('without a network, a paired screen starts with its login and its last playlist', async () => {
  const tv = new Television();
  await tv.start();
  await tv.pair();
  // Gives the playlist time to arrive and be stored before the network goes.
  await tv.pass(5000);
  const { tvId, _rawMedias } = tv.state;
  expect(_rawMedias.length).toBeGreaterThan(1);
  tv.loseNetwork();
  await tv.restart();
  expect(tv.state).toMatchObject({ connected: false, authenticated: true, tvId });
  expect(tv.state._rawMedias.map(({ id }) => id)).toEqual(_rawMedias.map(({ id }) => id));
});

test('a pairing that no storage would take is stored as soon as one does', async () => {
  const tv = new Television();
  await tv.start();
  const { storage, secureStorage, files } = tv.device;
  // Each of these places refuses the login at first. Only `storage` heals later, so that one alone
  // has to be enough.
  storage.fail('set');
  storage.fail('setMany');
  secureStorage.fail('set');
  files.fillDisk();
  await tv.pair();
  await tv.pass(60_000);
  storage.heal();
  await tv.pass(600_000);
  tv.loseNetwork();
  // Offline, the login can't come from the server, so `authenticated` proves that it was stored
  // after the healing.
  await tv.restart();
  expect(tv.state.authenticated).toBe(true);
});

test('a disk that is too busy for the start gives the playlist later, without a network too', async () => {
  const tv = new Television();
  await tv.start();
  await tv.pair();
  await tv.pass(5000);
  tv.loseNetwork();
  // The next device is made beforehand so that its storage already fails at the first read of the
  // start. The spy below makes `tv.restart` use this one instead of making another.
  const next = tv.device.restart();
  next.storage.fail('get');
  vi.spyOn(tv.device, 'restart').mockReturnValue(next);
  await tv.restart();
  expect(tv.state.medias).toEqual([]);
  next.storage.heal();
  // No connection and no list means that the late looks of `lookForNewest` go on. With a base of 5
  // seconds, one of them must find the healed disk within this minute.
  await tv.pass(60_000);
  expect(tv.state.medias.length).toBeGreaterThan(1);
});

test.each([true, false])(
  'on a disk that gives the choice of an account late, a screen connects all the same (paired: %s)',
  async (isPaired) => {
    const tv = new Television();
    await tv.start();
    if (isPaired) await tv.pair();
    const next = tv.device.restart();
    const getMany = next.storage.getMany.bind(next.storage);
    vi.spyOn(next.storage, 'getMany').mockImplementation(async (keys) => {
      // Only a read that includes this key waits 6.5 seconds; other reads keep their pace.
      // Together with the server's delay of 3 seconds this stretches the start well beyond the
      // usual.
      if (keys.includes('@quenvaris:app_mode')) await sleep(6_500);
      return getMany(keys);
    });
    tv.server.conditions.delayMs = 3_000;
    vi.spyOn(tv.device, 'restart').mockReturnValue(next);
    await tv.restart();
    await tv.pass(60_000);
    expect(tv.state).toMatchObject({ connected: true, authenticated: isPaired });
    // A paired screen must not show a code, and an unpaired one must show one that can be used.
    expect(tv.showsGoodCode).toBe(!isPaired);
  },
);

test('a screen that is initialised again goes on with one connection, and stays paired meanwhile', async () => {
  const tv = new Television();
  await tv.start();
  await tv.pair();
  const initialize = () => tv.state.initialize(collectDeviceInfoForBackend());
  await Promise.all([initialize(), initialize()]);
  // `initialize` has dropped the old connection and opens none itself, while the login stays in
  // the store.
  expect(tv.state).toMatchObject({ authenticated: true, connected: false });
  expect(['paired', 'playing']).toContain(tv.state.tvState);

  tv.state.requestReconnect('again', { immediate: true });
  await tv.pass(10_000);
  expect(tv.state).toMatchObject({ connected: true, authenticated: true });
  // Counted on the server, where a connection left over from the replaced service would show as a
  // second one.
  expect(tv.server.connections()).toHaveLength(1);
});

/**
 * The store has no field for `authenticatedAt`, so it can't be part of the comparison.
 */
const withoutDate = ({ token, userId, tvId }: typeof LOGIN) => ({ token, userId, tvId });

test('a store that is reset has no connection and no login, until it is initialised again', async () => {
  const tv = new Television();
  await tv.start();
  await tv.pair();
  const { tvId } = tv.state;
  await tv.state.reset();
  // Ten minutes, so that a timer left running by the reset would have the time to reconnect or log
  // in.
  await tv.pass(10 * 60_000);
  expect(tv.server.connections()).toEqual([]);
  expect(tv.state).toMatchObject({ connected: false, authenticated: false, token: null, medias: [], tvId });

  await tv.state.initialize(collectDeviceInfoForBackend());
  tv.state.connect();
  await tv.pass(10_000);
  expect(tv.state).toMatchObject({ connected: true, authenticated: true, tvId });
});

/** Everything that can be read on the screen from its next start on, each text once. */
async function readStart(tv: Television, seconds: number): Promise<string[]> {
  // Swallows only the next call of `pass`, so that a wait inside `restart` is skipped and the loop
  // sees the start from its first tenth of a second.
  vi.spyOn(tv, 'pass').mockResolvedValueOnce();
  await tv.restart();
  const texts = new Set<string>();
  // Steps of 100 ms: 6 seconds give 60 looks. A text that stands for less than one step can be
  // missed.
  for (let tenth = 0; tenth < seconds * 10; tenth += 1) {
    await tv.pass(100);
    texts.add(tv.text);
  }
  return [...texts];
}

test('a slow disk keeps the splash, and no word of the player comes before the playlist', async () => {
  const tv = new Television();
  await tv.start();
  await tv.pair();
  await tv.pass(5000);
  const next = tv.device.restart();
  const get = next.storage.get.bind(next.storage);
  vi.spyOn(next.storage, 'get').mockImplementation(async (key) => {
    // Each single read costs 150 ms, so reads made one after another add up to a visible delay.
    await sleep(150);
    return get(key);
  });
  vi.spyOn(tv.device, 'restart').mockReturnValue(next);
  const texts = await readStart(tv, 6);
  // Only an empty screen and the splash are allowed. Anything else, such as a loading message,
  // would remain in this list and be shown by the failure.
  expect(texts.filter((text) => text !== '' && !text.includes('Smart TV Experience'))).toEqual([]);
  expect(tv.text).toBe('');
});

test('a paired screen without a playlist waits for its disk, and not for its server', async () => {
  const tv = new Television();
  tv.server.screens.firstPlaylist = [];
  await tv.start();
  await tv.pair();
  // The pattern matches any address that isn't empty, so requests hang instead of failing fast.
  tv.device.server.hang(/./);
  tv.server.drop();
  tv.loseNetwork();
  const texts = await readStart(tv, 1);
  // A set keeps each text at the place of its first showing, so this is the newest text to appear
  // within the second. It must not be the splash.
  expect(texts.at(-1)).not.toContain('Smart TV Experience');
});

test('while its first files come, a screen says so, however long its code has stood there', async () => {
  const tv = new Television();
  await tv.start();
  await tv.pass(60_000);
  // Downloads begin and never finish, which holds the screen in the state between pairing and its
  // first picture.
  tv.device.files.hang('download');
  await tv.pair();
  await tv.pass(20_000);
  expect(tv.text).toContain('Carregando mídias');
});
