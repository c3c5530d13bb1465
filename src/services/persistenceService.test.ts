/*
 * Drives the service through its public calls on a memory device and judges it twice: by the
 * records it gives back and by the raw texts left in the stores and files. `start` swaps `device`
 * and `service` together, and `restart` carries the stored data over to a fresh pair, where faults
 * set with `fail` no longer hold. Helpers and closures act on the pair that is current when they
 * run. The clock stands at `NOW` until a test moves it, and part of the work goes on in the
 * background, which `settled` and `restart` wait for.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';

import { TVConfigMode } from '../constants/configModes';
import { persistScreenLock, restoreScreenLock } from './deviceControl/screenLockPersistence';
import { createMemoryDevice, type MemoryDevice } from '../platform/memory';
import { setMinLogLevel } from './logging/logPolicy';
import { GatheredWrites } from './persistence/GatheredWrites';
import { wrapWithIntegrity } from './persistence/integrityWrapper';
import type { AuthRecord, MediaStateRecord } from './persistence/records';
import { placesOf } from './persistence/storagePlaces';
import { PersistenceService } from './persistenceService';

const NOW = Date.parse('2026-12-17T17:13:18.123Z');
const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;
/**
 * Offsets count from the fixed `NOW`, not from the faked clock: `at(-DAY)` is
 * '2026-12-16T17:13:18.123Z' even after `setSystemTime`.
 */
const at = (ms: number) => new Date(NOW + ms).toISOString();

/**
 * Written out rather than taken from `STORAGE_KEYS`: a changed key text then fails these tests, as
 * it would hide what televisions already have on their disks.
 */
const DATA = '@quenvaris:tv_data';
const COMPLETE = '@quenvaris:tv_complete_state';
const BUNDLE_FILE = 'file:///data/documents/quenvaris-auth-bundle.json';
const BACKUP_FILE = 'file:///data/documents/quenvaris-auth-backup.json';

const LOGIN: AuthRecord = {
  token: 'access-token-1',
  refreshToken: 'refresh-token-1',
  userId: 'user-1',
  tvId: 'tv_12345678',
  authenticatedAt: at(-DAY),
  expiresAt: at(DAY),
};

/**
 * Two calls differ in the index alone, so the list stays the same and just the place in it moves:
 * 0 is 'm1', 1 is 'm2'.
 */
const playing = (currentMediaIndex: number): MediaStateRecord => ({
  medias: [
    { id: 'm1', type: 'image', title: 'Uma' },
    { id: 'm2', type: 'video', title: 'Outra' },
  ],
  currentMediaIndex,
  tvState: 'playing',
  lastUpdated: at(0),
});

/** Long enough for what a memory device does in the background. */
const settled = () => new Promise((resolve) => setImmediate(resolve));

let device: MemoryDevice;
let service: PersistenceService;

/**
 * Both change together, because a service keeps the places it was given: one left from before
 * would go on writing to the old device.
 */
function start(on: MemoryDevice): void {
  device = on;
  service = new PersistenceService(placesOf(on));
}

/**
 * Background work ends and the gathered writes are written before the device goes down, so a test
 * that restarts checks what was stored, not the loss of what was still waiting.
 */
async function restart(): Promise<void> {
  await settled();
  await GatheredWrites.of(device.storage).writeNow();
  start(device.restart());
}

const textOf = (path: string) => device.files.readText(path);
/**
 * The keys come in the order in which they were first stored, oldest first; tests that compare
 * whole lists rely on it.
 */
const backupKeys = () =>
  [...device.storage.entries.keys()].filter((key) => key.startsWith('@quenvaris:backup:'));

beforeEach(() => {
  // `Date` alone is faked: `setImmediate` must stay real, or `settled` would never resolve.
  vi.useFakeTimers({ toFake: ['Date'], now: NOW });
  start(createMemoryDevice());
});
afterEach(() => void vi.useRealTimers());

describe('the login', () => {
  // Functions, since `device` is another one after the restart. The two files count separately:
  // 'all but the file' also deletes the backup file, so the bundle is the one source left, while
  // 'all three layers' deletes the bundle, so the backup file has to bring the login back.
  const LOSSES: Record<string, () => void> = {
    'the key-value store': () => device.storage.entries.clear(),
    'all but the key-value store': () => {
      device.secureStorage.entries.clear();
      device.files.empty();
    },
    'all but the secure store': () => {
      device.storage.entries.clear();
      device.files.empty();
    },
    'all but the file': () => {
      device.storage.entries.clear();
      device.secureStorage.entries.clear();
      void device.files.delete(BACKUP_FILE);
    },
    'all three layers': () => {
      device.storage.entries.clear();
      device.secureStorage.entries.clear();
      void device.files.delete(BUNDLE_FILE);
    },
  };

  it.each(Object.keys(LOSSES))('survives the loss of %s, and is whole again afterwards', async (loss) => {
    await service.saveAuthData(LOGIN);
    await restart();
    LOSSES[loss]?.();
    // What a write that was cut off would leave beside the bundle. It must neither be taken for
    // the login nor keep the bundle from being healed.
    device.files.put(`${BUNDLE_FILE}.tmp`, 'half a fi');

    expect(await service.getAuthData()).toEqual(LOGIN);
    await settled();
    const text = device.storage.entries.get(DATA);
    expect(text).toContain(LOGIN.token);
    expect(await textOf(BUNDLE_FILE)).toBe(text);
    expect(await device.secureStorage.get(DATA)).toBe(text);
  });

  it('is read from a whole copy when a damaged one claims to be newer', async () => {
    await service.saveAuthData(LOGIN);
    await settled();
    const whole = device.storage.entries.get(DATA) ?? '';
    // The token no longer fits the checksum, while the time of saving moves an hour ahead. A
    // choice by time alone would take this copy and spread it over the whole ones.
    const damaged = whole.replace(LOGIN.token, 'access-token-X').replace(at(0), at(HOUR));
    device.storage.entries.set(DATA, damaged);

    expect(await service.getAuthData()).toEqual(LOGIN);
    await settled();
    expect(device.storage.entries.get(DATA)).toBe(whole);
  });

  it('tells a storage that cannot be read from an empty one', async () => {
    expect(await service.readAuthData()).toEqual({ kind: 'empty' });

    await service.saveAuthData(LOGIN);
    await settled();
    device.files.empty();
    device.secureStorage.entries.clear();
    device.storage.fail('get');
    expect(await service.readAuthData()).toEqual({ kind: 'unreadable' });
    // The same null as for an empty storage. A caller that must not take a fault for a missing
    // login has to ask `readAuthData`.
    expect(await service.getAuthData()).toBeNull();

    device.storage.heal();
    expect(await service.getAuthData()).toEqual(LOGIN);
  });

  it('is stored as long as one layer takes it', async () => {
    device.secureStorage.fail('set');
    device.storage.fail('set');
    await service.saveAuthData(LOGIN);
    expect(await service.getAuthData()).toEqual(LOGIN);

    device.files.fail('writeText');
    await expect(service.saveAuthData({ ...LOGIN, token: 'access-token-2' })).rejects.toThrow(
      'authBundleStore: failed to persist to any storage layer',
    );
  });

  it('is refused when it is not valid', async () => {
    await expect(service.saveAuthData({ ...LOGIN, token: 'short-tok' })).rejects.toThrow(
      'Dados inválidos: Token inválido ou muito curto',
    );
    expect(await service.getAuthData()).toBeNull();
  });

  // Without an expiry the login lasts 365 days from its issue: -100 days gives +265, which is also
  // stored, and -400 gives -35, which is given back but not stored. An expiry in the past doesn't
  // hold the login back.
  it.each([
    { expiresAt: at(-10 * MINUTE), authenticatedAt: at(-DAY), then: at(-10 * MINUTE), stored: true },
    { expiresAt: at(-10 * HOUR), authenticatedAt: at(-DAY), then: at(-10 * HOUR), stored: true },
    { expiresAt: undefined, authenticatedAt: at(-100 * DAY), then: at(265 * DAY), stored: true },
    { expiresAt: undefined, authenticatedAt: at(-400 * DAY), then: at(-35 * DAY), stored: false },
  ])(
    'that was issued $authenticatedAt and expires $expiresAt is given back',
    async ({ expiresAt, authenticatedAt, then, stored }) => {
      const { expiresAt: _any, ...undated } = LOGIN;
      const record = { ...undated, authenticatedAt, ...(expiresAt && { expiresAt }) };
      await service.saveAuthData(record);
      expect(await service.getAuthData()).toEqual({ ...record, expiresAt: then });
      expect(device.storage.entries.get(DATA)?.includes(then)).toBe(stored);
    },
  );

  it('that was renewed while the clock was behind wins over an older copy', async () => {
    await service.saveAuthData(LOGIN);
    await settled();
    vi.setSystemTime(NOW - 400 * DAY);
    // The file keeps the first login, saved when the clock read 400 days later than it does for
    // the renewal. A plain comparison of clock times would bring the old token back.
    device.files.fail('writeText');
    await service.saveAuthData({ ...LOGIN, token: 'access-token-2' });
    await restart();
    expect((await service.getAuthData())?.token).toBe('access-token-2');
  });

  it('can be changed without writing back what was removed meanwhile', async () => {
    await service.saveAuthData(LOGIN);
    const renewed = { ...LOGIN, token: 'access-token-2' };
    // The callback sees what is stored at its turn and answers null to leave it alone. `renewed`
    // keeps the refresh token, so a second call would match again; after the removal below it
    // fails to match because nothing is found.
    const renew = () =>
      service.updateAuthData((stored) =>
        stored.kind === 'found' && stored.record.refreshToken === LOGIN.refreshToken ? renewed : null,
      );
    expect(await renew()).toBe(true);
    expect(await service.getAuthData()).toEqual(renewed);

    // The removal is asked for first, so the update must find the storage empty. Had it read
    // before its turn, it would write the login back.
    const [, changed] = await Promise.all([service.clearAuthData(), renew()]);
    expect(changed).toBe(false);
    expect(await service.getAuthData()).toBeNull();
  });
});

it('does everything in the order of the calls, however slow the storage', async () => {
  await service.saveAuthData(LOGIN);
  await settled();
  // The earlier a write begins, the longer it takes.
  let ticks = 20;
  const { storage, files } = device;
  // Bound before the spies take their place, or the mocks would call themselves without end.
  const [set, writeText] = [storage.set.bind(storage), files.writeText.bind(files)];
  const delay = async () => {
    // The first write waits 19 rounds, the next 18, and so on down to none. Writes that ran side
    // by side would finish in reverse, and the oldest would win.
    for (let left = (ticks -= 1); left > 0; left -= 1) await settled();
  };
  vi.spyOn(storage, 'set').mockImplementation((key, value) => delay().then(() => set(key, value)));
  vi.spyOn(files, 'writeText').mockImplementation((path, text) => delay().then(() => writeText(path, text)));

  await Promise.all([0, 1, 0, 1].map((index) => service.updateMediaState(playing(index))));
  expect((await service.getCompleteState())?.mediaState?.currentMediaIndex).toBe(1);

  const renewed = { ...LOGIN, token: 'access-token-2' };
  // All three are started together, yet the first reading belongs before the save and the last one
  // after it, so they must give different tokens.
  const [before, , after] = await Promise.all([
    service.getAuthData(),
    service.saveAuthData(renewed),
    service.getAuthData(),
  ]);
  expect([before, after]).toEqual([LOGIN, renewed]);

  // The writes so far have used up the delay, so it is wound back. The 30 rounds below outlast the
  // longest wait of 19: a write left over from the save would have landed before the last reading
  // and undone the removal.
  ticks = 20;
  await service.saveAuthData(LOGIN);
  await service.clearAuthData();
  for (let i = 0; i < 30; i += 1) await settled();
  expect(await service.getAuthData()).toBeNull();
});

it('never writes a token into the log', async () => {
  // Lines that other tests have just caused would be held back.
  vi.setSystemTime(NOW + HOUR);
  setMinLogLevel('debug');
  const lines: unknown[] = [];
  for (const channel of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, channel).mockImplementation((...line) => void lines.push(...line));
  }
  await service.saveAuthData(LOGIN);
  await service.updateMediaState(playing(0));
  // A damaged copy and a failing file make the service tell of its troubles, so those lines are
  // searched for tokens as well.
  device.storage.entries.set(DATA, `${device.storage.entries.get(DATA)}x`);
  device.files.fail('writeText');
  await service.getAuthData();
  await service.getCompleteState();
  await service.clearAllData();
  // Guards the next check, which an empty log would pass too.
  expect(lines.length).toBeGreaterThan(10);
  expect(lines.join()).not.toMatch(/access-token-1|refresh-token-1/);
});

describe('a damaged login', () => {
  // A 0 put before the checksum: the text is still good JSON with the right record, and the
  // checksum alone gives it away. Half a text, in the other row, can't even be parsed.
  const break_ = (text: string) => text.replace('"checksum":"', '"checksum":"0');

  // All layers get the same damage, since one whole copy would be enough to heal the others.
  // Pending writes have to end first, or they could put a whole text over the damaged one.
  async function damageAllLayers(damage: (text: string) => string): Promise<void> {
    await settled();
    const text = damage(device.storage.entries.get(DATA) ?? '');
    device.storage.entries.set(DATA, text);
    device.secureStorage.entries.set(DATA, text);
    device.files.put(BUNDLE_FILE, text);
  }

  it.each([
    { name: 'a wrong checksum', damage: break_ },
    { name: 'half a text', damage: (text: string) => text.slice(0, 80) },
  ])('with $name comes from the newest key backup, else from the file backup', async ({ damage }) => {
    await service.saveAuthData(LOGIN);
    await service.saveAuthData({ ...LOGIN, token: 'access-token-2' });
    await damageAllLayers(damage);
    // A key backup holds the text before the present one, so the login goes back by one save, from
    // the second token to the first.
    expect(await service.getAuthData()).toEqual(LOGIN);

    await service.saveAuthData({ ...LOGIN, token: 'access-token-3' });
    await damageAllLayers(damage);
    backupKeys().forEach((key) => device.storage.entries.delete(key));
    // The file backup holds the latest save itself, so here nothing is lost, although the key
    // backups are gone.
    expect((await service.getAuthData())?.token).toBe('access-token-3');

    void device.files.delete(BACKUP_FILE);
    // The layers did answer, but with nothing usable, and that counts as empty; 'unreadable' is
    // for a store that fails to answer.
    expect(await service.readAuthData()).toEqual({ kind: 'empty' });
  });

  it('of an old version, stored bare, is put into an envelope, and not lost when that fails', async () => {
    device.storage.entries.set(DATA, JSON.stringify({ ...LOGIN, refreshToken: null }));
    // With every layer refusing, the envelope can't be stored. The reading must still give the
    // record, without the null `refreshToken`, and leave the bare text for a later start to
    // convert.
    device.storage.fail('set');
    device.secureStorage.fail('set');
    device.files.fail('writeText');
    const { refreshToken: _none, ...bare } = LOGIN;
    expect(await service.getAuthData()).toEqual(bare);

    await restart();
    expect(await service.getAuthData()).toEqual(bare);
    expect(device.storage.entries.get(DATA)).toContain('"integrity"');
  });
});

describe('key backups', () => {
  it('are the last three texts before the present one', async () => {
    const texts: (string | undefined)[] = [];
    for (let i = 1; i <= 5; i += 1) {
      await service.saveAuthData({ ...LOGIN, token: `access-token-${i}` });
      texts.push(device.storage.entries.get(DATA));
    }
    // Saves 2 to 5 each put the text before them aside, which makes four backups, and the first is
    // dropped: texts 2, 3 and 4 stay, while the fifth is the present one. The clock stands at .123
    // throughout, so the names move on by a millisecond each, and those left end in .124 to .126.
    expect(backupKeys().map((key) => device.storage.entries.get(key))).toEqual(texts.slice(1, 4));
    expect((await service.listBackups()).map(({ type, timestamp }) => [type, timestamp])).toEqual([
      ['TV_DATA', '2026-12-17T17-13-18-126Z'],
      ['TV_DATA', '2026-12-17T17-13-18-125Z'],
      ['TV_DATA', '2026-12-17T17-13-18-124Z'],
    ]);
    expect(await service.clearAllBackups()).toBe(3);
    expect(backupKeys()).toEqual([]);
  });

  it('made while the clock was ahead go like any other', async () => {
    for (let i = 1; i <= 8; i += 1) {
      // The backups of texts 1 and 2 get names 4000 days ahead. If the dates in the names decided
      // what is oldest, these two would outlive every later backup; instead texts 5, 6 and 7 are
      // left.
      vi.setSystemTime(i < 4 ? NOW + 4000 * DAY : NOW);
      await service.saveAuthData({ ...LOGIN, token: `access-token-${i}` });
    }
    const tokens = backupKeys().map(
      (key) => /access-token-\d/.exec(device.storage.entries.get(key) ?? '')?.[0],
    );
    expect(tokens).toEqual(['access-token-5', 'access-token-6', 'access-token-7']);
  });

  it('lose those of an earlier version that were too large', async () => {
    const key = '@quenvaris:backup:TV_DATA_2025-01-01T00-00-00-000Z';
    // One character above 2 MiB. The first save has no earlier text to put aside; the second makes
    // a backup of its own and this one is gone, so a single key is left.
    device.storage.entries.set(key, 'x'.repeat(2 * 1024 * 1024 + 1));
    await service.saveAuthData(LOGIN);
    await service.saveAuthData({ ...LOGIN, token: 'access-token-2' });
    expect(backupKeys()).toHaveLength(1);
    expect(backupKeys()).not.toContain(key);
  });

  it('are counted by the diagnosis, beside what is wrong with the records', async () => {
    await service.saveAuthData(LOGIN);
    expect(await service.createManualBackup()).toEqual(['TV_DATA_MANUAL']);
    for (let i = 0; i < 9; i += 1) device.storage.entries.set(`@quenvaris:backup:TV_DATA_${i}`, '{}');
    // A mark beside a backup, not a backup: the manual one and the nine above make the 10 that are
    // counted.
    device.storage.entries.set('@quenvaris:backup:TV_DATA_0:migrated', 'true');
    expect(await service.runDiagnostics()).toMatchObject({
      status: 'warning',
      issues: ['Muitos backups acumulados: 10'],
      backupInfo: { totalBackups: 10, oldestBackup: '@quenvaris:backup:TV_DATA_0' },
    });

    // The backups are thinned out by this save, so the complaint about their number is gone from
    // `issues`. What remains is the separate token, which still has the first value while the
    // login has the second.
    await service.saveAuthData({ ...LOGIN, token: 'access-token-2' });
    await device.secureStorage.set('@quenvaris:tv_auth_token', 'access-token-1');
    expect(await service.runDiagnostics()).toMatchObject({
      status: 'critical',
      issues: ['Inconsistência entre token separado e dados de auth'],
    });
  });
});

describe('a removal', () => {
  // The raw contents of all three places in one string, so a token is found whatever key or file
  // name it lies under.
  async function everything(): Promise<string> {
    const names = await device.files.list('file:///data/documents/');
    const texts = await Promise.all(names.map((name) => textOf(`file:///data/documents/${name}`)));
    return JSON.stringify([[...device.storage.entries], [...device.secureStorage.entries], texts]);
  }

  // Spreads the login as widely as it gets: the second save leaves a backup of the first token,
  // the playlist brings a complete state, and a temporary file holds a token of its own. The two
  // keys set by hand are the television's and have to stay.
  beforeEach(async () => {
    await service.saveAuthData(LOGIN);
    await service.saveAuthData({ ...LOGIN, token: 'access-token-2' });
    await service.updateMediaState(playing(0));
    await service.savePriceTableData('price_table', { rows: [] }, 'v1');
    await persistScreenLock(true);
    device.storage.entries.set('@quenvaris:tv_persistent_id', 'tv_12345678');
    device.storage.entries.set('@orientation_preferences', 'upright');
    device.files.put(`${BACKUP_FILE}.tmp`, LOGIN.token);
  });

  it('at an unpairing leaves the playlist and the price table, and no other trace of the login', async () => {
    await service.clearAuthData();
    await restart();
    expect(await service.readAuthData()).toEqual({ kind: 'empty' });
    expect((await restoreScreenLock()).locked).toBe(false);
    expect(await service.loadPriceTableData()).toMatchObject({ configMode: 'price_table' });
    expect((await service.getCompleteState())?.mediaState?.medias).toHaveLength(2);

    // The complete state may stay for the sake of its playlist, so it is taken out before the
    // search. The search text fits both tokens, the present one and the one in the backups.
    device.storage.entries.delete(COMPLETE);
    expect(await everything()).not.toContain('access-token');
  });

  it.each(['clearAllData', 'clearCompleteState'] as const)(
    'by %s leaves no trace of the login',
    async (clear) => {
      // What was asked for just before must not land after it.
      void service.updateMediaState(playing(1));
      void service.saveAuthData(LOGIN);
      await service[clear]();
      await restart();
      expect(await everything()).not.toContain('access-token');
      expect(await service.getCompleteState()).toBeNull();
      expect(device.storage.entries.get('@quenvaris:tv_persistent_id')).toBe('tv_12345678');
      expect(device.storage.entries.get('@orientation_preferences')).toBe('upright');
      // With the login gone the playlist has no account to belong to, so a late report from the
      // player must not start a new complete state.
      await service.updateMediaState(playing(1));
      expect(device.storage.entries.has(COMPLETE)).toBe(false);
    },
  );

  it('takes all that is the account’s, whatever its key is like, and leaves what is the television’s', async () => {
    const { entries } = device.storage;
    entries.clear();
    const kept = ['@quenvaris:app_mode', '@quenvaris/settings_block', 'quenvaris_is_copy'];
    const taken = ['@quenvaris_radio_next', 'media_cache_state:1', '@quenvaris:of_an_older_version'];
    for (const key of [...kept, ...taken]) entries.set(key, 'text');
    await service.clearAllData();
    expect([...entries.keys()]).toEqual(kept);
  });

  it('reports its failure, and is finished at the next chance', async () => {
    device.storage.fail('remove', { only: DATA });
    await expect(service.clearAuthData()).rejects.toThrow('Remoção incompleta para chave @quenvaris:tv_data');
    // The text is still in the key-value store, but the login counts as removed from here on; the
    // next start deletes what is left.
    expect(await service.getAuthData()).toBeNull();
    await restart();
    expect(await service.getAuthData()).toBeNull();
    expect(device.storage.entries.has(DATA)).toBe(false);
  });

  it('is not undone by a copy that was out of reach, when the note of its removal is too', async () => {
    device.secureStorage.fail('delete');
    device.secureStorage.fail('get');
    await service.clearAuthData();
    await restart();
    // Now the old copy in the secure store can be read, but the note that it is dead cannot.
    // Whatever this reading gives, it must not spread the copy to the other layers, or the login
    // would be back once the note is readable again.
    device.storage.fail('get');
    await service.getAuthData();
    await restart();
    expect(await service.readAuthData()).toEqual({ kind: 'empty' });
  });

  // The secure store keeps its copy, and with `set` failing no note can say that the copy is dead.
  // Nothing would stop it at the next start, so the call has to reject; with the note written, as
  // in the test before, it may resolve.
  it('by clearAllData is no success when the login may come back', async () => {
    device.storage.fail('set');
    device.secureStorage.fail('delete');
    await expect(service.clearAllData()).rejects.toThrow('Remoção incompleta');
  });
});

describe('the complete state', () => {
  it('begins with the first playlist after a pairing; then only the playlist changes', async () => {
    // Nobody is logged in yet, so this playlist is dropped rather than kept for whoever pairs
    // next.
    await service.updateMediaState(playing(0));
    expect(await service.getCompleteState()).toBeNull();

    await service.saveAuthData(LOGIN);
    expect(await service.getCompleteState()).toEqual(LOGIN);
    await service.updateMediaState(playing(0));
    await service.saveAuthData({ ...LOGIN, token: 'access-token-2' });
    // Asked for together, they still count in the order of the calls, so index 1 is what the
    // restart finds, along with the renewed token.
    await Promise.all([1, 0, 1].map((index) => service.updateMediaState(playing(index))));
    await restart();
    const renewed = { ...LOGIN, token: 'access-token-2' };
    expect(await service.getCompleteState()).toEqual({ ...renewed, mediaState: playing(1) });
  });

  it('keeps the playlist of a screen that was offline until its login had expired', async () => {
    await service.saveAuthData(LOGIN);
    await service.updateMediaState(playing(1));
    await restart();
    // The login ran out after one day, so it has been expired for 39. It comes back unchanged with
    // the playlist, and the screen can go on playing.
    vi.setSystemTime(NOW + 40 * DAY);
    expect(await service.getCompleteState()).toEqual({ ...LOGIN, mediaState: playing(1) });
  });

  it('writes the list only when it has changed, and finds the place in it again', async () => {
    await service.saveAuthData(LOGIN);
    await service.updateMediaState(playing(0));
    // Watched from here on, since the first playlist does have to be written in full. Moves within
    // the same list must go elsewhere than to this key.
    const set = vi.spyOn(device.storage, 'set');
    await service.savePlaylistPosition({ mediaId: 'm2', currentMediaIndex: 1 });
    await service.updateMediaState(playing(1));
    await service.updateMediaState(playing(0));
    expect(set.mock.calls.map(([key]) => key)).not.toContain(COMPLETE);

    // The same two items in another order make another list. Index 0 now means 'm2', which the
    // place stored for the old order would not.
    const reversed = { ...playing(0), medias: [...playing(0).medias].reverse() };
    await service.updateMediaState(reversed);
    await restart();
    expect((await service.getCompleteState())?.mediaState).toEqual(reversed);

    // A power cut between the list and the place in it leaves a place in the list before.
    device.storage.entries.set('@quenvaris:playlist_position', '{"mediaId":"m1","currentMediaIndex":0}');
    // The id decides, not the index beside it: 'm1' lies at 1 in the reversed list.
    expect((await service.getCompleteState())?.mediaState?.currentMediaIndex).toBe(1);
    device.storage.entries.set('@quenvaris:playlist_position', '{"mediaId":"gone","currentMediaIndex":7}');
    // Neither the unknown id nor index 7 fits a list of two, so the answer is 0 rather than a
    // place outside the list.
    expect((await service.getCompleteState())?.mediaState?.currentMediaIndex).toBe(0);
  });

  it('goes on where the logic before had left it', async () => {
    await service.saveAuthData(LOGIN);
    await service.updateMediaState(playing(1));
    await settled();
    // Without this key the place has to come from the complete state, where index 1 leads to 'm2'.
    device.storage.entries.delete('@quenvaris:playlist_position');
    await restart();
    expect(await service.getPlaylistPosition()).toEqual({ mediaId: 'm2', currentMediaIndex: 1 });
  });

  it('of another account is never shown, and goes when the screen has a new owner', async () => {
    await service.saveAuthData(LOGIN);
    await service.updateMediaState(playing(0));
    const old = device.storage.entries.get(COMPLETE) ?? '';
    const owned = { ...LOGIN, userId: 'user-2' };
    await service.saveAuthData(owned);
    expect(device.storage.entries.has(COMPLETE)).toBe(false);
    expect(backupKeys()).toEqual([]);

    // The first owner's state is put back by hand, as if its removal had failed. Its user differs
    // from the one logged in, so the login is given without that playlist.
    device.storage.entries.set(COMPLETE, old);
    expect(await service.getCompleteState()).toEqual(owned);
  });

  it.each([{ login: null }, { login: { ...LOGIN, refreshToken: 'refresh-token-2' } }])(
    'of an old version does not bring back its login in the place of $login',
    async ({ login }) => {
      if (login) await service.saveAuthData(login);
      // This state carries a whole login of its own. Reading it must neither log in a screen that
      // has none nor put 'refresh-token-1' in the place of the newer 'refresh-token-2'.
      device.storage.entries.set(COMPLETE, JSON.stringify({ ...LOGIN, mediaState: playing(1) }));
      await service.getCompleteState();
      expect(await service.getAuthData()).toEqual(login);
    },
  );

  // The first text is good JSON whose user was changed after the checksum was made; the second
  // breaks off and can't be parsed. Both have to lead to the same fallback.
  it.each([
    { name: 'damaged', text: async () => (await wrapWithIntegrity(LOGIN)).replace('user-1', 'user-2') },
    { name: 'cut short', text: async () => '{"data":{"tok' },
  ])('$name falls back on its backup, then on the login', async ({ text }) => {
    await service.saveCompleteState(LOGIN, playing(0));
    await service.saveCompleteState(LOGIN, playing(1));
    device.storage.entries.set(COMPLETE, await text());
    expect((await service.getCompleteState())?.mediaState).toEqual(playing(1));

    await service.clearAllBackups();
    expect(await service.getCompleteState()).toEqual(LOGIN);
  });

  it('of an old version is put into an envelope, without a playlist that is none', async () => {
    device.storage.entries.set(COMPLETE, JSON.stringify({ ...LOGIN, mediaState: playing(1) }));
    expect(await service.getCompleteState()).toEqual({ ...LOGIN, mediaState: playing(1) });
    expect(device.storage.entries.get(COMPLETE)).toContain('"integrity"');

    // `medias` is no list, so the playlist alone is dropped and the login beside it still counts.
    device.storage.entries.set(COMPLETE, JSON.stringify({ ...LOGIN, mediaState: { medias: 'none' } }));
    expect(await service.getCompleteState()).toEqual(LOGIN);
    await expect(service.saveCompleteState({ ...LOGIN, userId: 'me' }, playing(0))).rejects.toThrow(
      'Dados de auth inválidos: User ID inválido ou muito curto',
    );
  });
});

// Age makes a table stale: 1 hour does not, 25 hours do. The playlist row is stale after 1 hour
// already, and the last row shows that its missing version isn't the reason, since a table without
// one is still fresh.
it.each([
  { mode: TVConfigMode.PRICE_TABLE, table: { rows: [] }, version: 'v1', after: HOUR, isStale: false },
  { mode: TVConfigMode.PRICE_TABLE, table: { rows: [] }, version: 'v1', after: 25 * HOUR, isStale: true },
  { mode: TVConfigMode.PLAYLIST, table: null, version: null, after: HOUR, isStale: true },
  { mode: TVConfigMode.PRICE_TABLE, table: { rows: [] }, version: null, after: HOUR, isStale: false },
])('a price table $table of version $version is stale after $after ms: $isStale', async (saved) => {
  await service.savePriceTableData(saved.mode, saved.table, saved.version);
  vi.setSystemTime(NOW + saved.after);
  expect((await service.loadPriceTableData())?.isStale).toBe(saved.isStale);
});
