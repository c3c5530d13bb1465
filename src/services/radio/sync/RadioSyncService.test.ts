/*
 * Runs RadioSyncService with a real downloader and store on a device in memory, whose server,
 * disk, storage and power each test can disturb. A test applies programmes by version, lets fake
 * time pass, and then looks at the programme in force, the songs that are ready, the files on the
 * disk and the requests that were made. A restart is a second radioOn over the restarted device,
 * so only what was stored carries over. Since timers are fake, a promise that needs time must go
 * through settled, or the test would hang.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { createMemoryDevice, type MemoryDevice } from '../../../platform/memory';
import { serveFile } from '../../../platform/memory/serveFile';
import { RadioDownloader } from '../files/RadioDownloader';
import { AudioResolver } from '../schedule/audioResolver';
import type { RadioAudioEntry, RadioProgramme } from '../programme';
import { createRadioStore } from '../radioStore';
import { storedSnapshot } from '../StoredSnapshot';
import { RadioSyncService } from './RadioSyncService';

/**
 * Both the size that a programme states and the length of what the server sends; a test that
 * changes one has to change the other.
 */
const SONG_BYTES = 4000;
const MINUTE = 60_000;

beforeEach(() => {
  vi.useFakeTimers();
  for (const level of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation(() => undefined);
  }
});
afterEach(() => void vi.useRealTimers());

/**
 * The checksum follows from the id, so the same id in two versions means the same file, which
 * needn't come again. A test passes another checksum to make it a changed song.
 */
const song = (id: string, more: Partial<RadioAudioEntry> = {}): RadioAudioEntry => ({
  id,
  url: null,
  checksum: `sum-${id}`,
  sizeBytes: SONG_BYTES,
  typeSlug: 'musica',
  enabled: true,
  ...more,
});

/**
 * A plain string stands for a song with the usual values.
 */
const programme = (
  version: string,
  audios: (string | RadioAudioEntry)[],
  enabled = true,
): RadioProgramme => ({
  version,
  config: { enabled },
  audios: audios.map((audio) => (typeof audio === 'string' ? song(audio) : audio)),
});

/**
 * The radio's programme and files on a device whose server has every song, until it is told otherwise. With a `trouble`,
 * nobody waits for what is stored.
 */
async function radioOn(device = createMemoryDevice(), trouble?: (device: MemoryDevice) => void) {
  const lost = new Set<string>();
  device.server.answer(/audios\/[^/]+\/file$/, (request) => {
    // The id is the last part but one of the address, as in audios/a/file. Padding it to the full
    // size gives each song its own content. Tests count on an answer or a hang that they set later
    // to win over this one.
    const id = decodeURIComponent(request.url.split('/').at(-2) ?? '');
    return lost.has(id) ? { status: 404 } : serveFile(id.padEnd(SONG_BYTES, '\0'))(request);
  });
  const told: string[] = [];
  const air = { id: null as string | null };
  const onRecovered = vi.fn();
  const downloader = new RadioDownloader(device.files, { token: 'token' });
  // Two snapshots share one storage under different keys: the programme that plays, and the one
  // whose files are still to come.
  const store = createRadioStore(storedSnapshot('in force', device.storage));
  const sync = new RadioSyncService({
    store,
    stored: storedSnapshot('next', device.storage),
    downloader,
    // One line for each event, such as "radio.download_failed d". The filter drops a missing
    // detail, so that "radio.sync_applied" has no space at its end.
    onTelemetry: (name, { audioId, reason }) =>
      told.push([name, audioId ?? reason].filter(Boolean).join(' ')),
    getCurrentlyPlaying: () => air.id,
    onRecovered,
  });
  // It has to come before load, or the first reads of the storage would escape it. Load isn't
  // awaited then, because it may not end before the clock moves.
  trouble?.(device);
  const loaded = sync.load();
  if (!trouble) await loaded;
  // The clock moves first and the work is awaited after it; the other way round, work that sleeps
  // would wait forever. The work has already begun when it is handed over. With an empty promise
  // this only lets time pass.
  const settled = async <T>(work: Promise<T>, ms = 10_000) => {
    await vi.advanceTimersByTimeAsync(ms);
    return work;
  };
  return {
    device,
    lost,
    told,
    air,
    onRecovered,
    store,
    downloader,
    sync,
    settled,
    apply: (...wanted: Parameters<typeof programme>) => settled(sync.apply(programme(...wanted))),
    // In the order of the requests, with repeats, and with ids as they stand in the address. Tests
    // empty the list of requests to count from a certain moment.
    fetched: () => device.server.requests.map(({ url }) => url.split('/').at(-2)),
    files: () => {
      // The directory may not exist yet, and then there are no files to list.
      const { disk } = device.files;
      return disk.find(downloader.directory) === null ? disk.list(downloader.directory).sort() : [];
    },
    ready: () =>
      Object.values(store.getState().index).flatMap(({ audioId, state }) =>
        state === 'ready' ? [audioId] : [],
      ),
  };
}

// Three programmes in a row. The second can't get its only song, so the first stays whole. The
// third has its songs and takes over, and the files that it doesn't list go, except the one on the
// air.
test('the former programme plays until the new one has its files, and only then loses its own', async () => {
  const radio = await radioOn();
  await radio.apply('1', ['a', 'b', 'c']);
  expect(radio.files()).toEqual(['a.mp3', 'b.mp3', 'c.mp3']);

  radio.lost.add('d');
  expect(await radio.apply('2', ['d'])).toMatchObject({ applied: false, missing: ['d'] });
  expect(radio.store.getState().version).toBe('1');
  expect(radio.ready()).toEqual(['a', 'b', 'c']);
  expect(radio.files()).toEqual(['a.mp3', 'b.mp3', 'c.mp3']);

  radio.air.id = 'a';
  radio.device.server.requests.length = 0;
  // The same id with another checksum has to be fetched again, whereas b is kept without a
  // request.
  const changed = song('c', { checksum: 'new' });
  const result = await radio.apply('3', ['b', changed, 'e']);
  expect(result).toMatchObject({ applied: true, downloaded: ['c', 'e'], removed: ['a', 'd'] });
  expect(new Set(radio.fetched())).toEqual(new Set(['c', 'e']));
  // a counts as removed, but its file is still playing and stays until flushPendingRemovals finds
  // something else on the air.
  expect(radio.files()).toEqual(['a.mp3', 'b.mp3', 'c.mp3', 'e.mp3']);

  radio.air.id = 'b';
  await radio.sync.flushPendingRemovals();
  expect(radio.files()).toEqual(['b.mp3', 'c.mp3', 'e.mp3']);
  expect(radio.told).toEqual([
    'radio.sync_applied',
    'radio.download_failed d',
    'radio.sync_deferred incomplete',
    'radio.remove_deferred a',
    'radio.sync_applied',
  ]);
});

// The second version puts off the removal of a, since it is playing. The third lists it again,
// which has to cancel that removal, or the flush would delete a song of the programme in force.
test('a song that is on the air when it goes, and soon returns, keeps its new file', async () => {
  const radio = await radioOn();
  await radio.apply('1', ['a', 'b']);
  radio.air.id = 'a';
  await radio.apply('2', ['b']);
  await radio.apply('3', ['a', 'b']);
  radio.air.id = 'b';
  await radio.sync.flushPendingRemovals();
  expect(radio.files()).toEqual(['a.mp3', 'b.mp3']);
});

test.each([
  ['switched off', ['a', 'b'], false],
  ['without audios', [], true],
  ['left with an announcement', [song('spot', { typeSlug: 'aviso' })], true],
])('a programme that is %s is in force at once, whatever the line', async (_, audios, enabled) => {
  const radio = await radioOn();
  await radio.apply('1', ['a']);
  radio.device.server.isReachable = false;
  // The server can't be reached, so this succeeds only if nothing is waited for: there is either
  // no song in the list or nothing to play.
  expect(await radio.apply('2', audios, enabled)).toMatchObject({ applied: true });
  expect(radio.store.getState()).toMatchObject({ version: '2', config: { enabled } });
  // Switched off, the radio keeps the file of a, which is still listed. The other two programmes
  // don't list it, and it goes.
  expect(radio.files()).toEqual(enabled ? [] : ['a.mp3']);
});

// With nothing in force before, one song is enough to start. Two downloads run at a time: b hangs
// in one lane, a finishes in the other, and c takes its place and hangs too.
test('a new radio begins with the first song that has come; the others join it', async () => {
  const radio = await radioOn();
  radio.device.server.hang(/audios\/(b|c)/);
  const applied = radio.sync.apply(programme('1', ['a', 'b', 'c']));
  await radio.settled(Promise.resolve(), 1000);
  expect(radio.store.getState().version).toBe('1');
  expect(radio.ready()).toEqual(['a']);
  expect(['a', 'b', 'c'].filter((id) => radio.sync.isComing(id))).toEqual(['b', 'c']);

  // The restart that was to come doesn't.
  radio.sync.rest();
  // Apply was stuck behind two hanging downloads; rest interrupts them, and only so can it be
  // awaited here.
  await radio.settled(applied);
  radio.device.server.answer(/audios\/(b|c)/, serveFile('b'.padEnd(SONG_BYTES)));
  radio.sync.fetchMissing();
  await radio.settled(Promise.resolve());
  expect(radio.ready()).toEqual(['a', 'b', 'c']);
  expect(radio.sync.isComing('b')).toBe(false);
});

test('settings hold at once, whatever the songs do, and without a list the songs stay', async () => {
  const radio = await radioOn();
  await radio.apply('1', ['a', song('b', { checksum: null })]);
  radio.device.server.hang(/audios\/c/);
  const config = { enabled: true, radioVolume: 0.2 };
  void radio.sync.apply({ ...programme('2', ['c']), config });
  await radio.settled(Promise.resolve(), 1000);
  // The volume is already the new one while the version is still 1, because c is on its way.
  expect(radio.store.getState()).toMatchObject({ version: '1', config });

  // A programme with null for its audios says nothing about songs, so it has none to wait for and
  // its version holds at once.
  await radio.settled(radio.sync.apply({ version: '3', config: { enabled: false }, audios: null }));
  expect(radio.store.getState()).toMatchObject({ version: '3', config: { enabled: false } });
});

test.each([
  { name: 'without a list', audios: null },
  { name: 'with the same list', audios: programme('2', ['a', 'b']).audios },
])('a new volume $name leaves the songs alone that a busy disk hasn’t told yet', async ({ audios }) => {
  const before = await radioOn();
  await before.apply('1', ['a', 'b']);
  // The stored programme can't be read and no download ends, so the service doesn't know which
  // songs it has. It must not take the unknown files for leftovers and delete them.
  const busy = await radioOn(before.device.restart(), ({ storage, server }) => {
    storage.fail('get');
    server.hang(/audios/);
  });
  const config = { enabled: true, radioVolume: 0.2 };
  void busy.sync.apply({ version: '2', config, audios });
  await busy.settled(Promise.resolve(), 10 * MINUTE);
  expect(busy.files()).toEqual(['a.mp3', 'b.mp3']);

  busy.device.storage.heal();
  // Nobody calls the service here: it has to read the storage again by itself once that works.
  await busy.settled(Promise.resolve(), 10 * MINUTE);
  // Another restart shows that the new settings were stored too, and not just held in memory.
  const after = await radioOn(busy.device.restart());
  for (const radio of [busy, after]) {
    expect(radio.ready()).toEqual(['a', 'b']);
    expect(radio.store.getState()).toMatchObject({ config });
  }
});

test('an update without a list is about the songs of the one that it overtakes', async () => {
  const radio = await radioOn();
  await radio.apply('1', ['a']);
  // Not awaited, so that version 3 arrives while b is still to come. The list that version 3
  // leaves out is then that of version 2, and b ends up ready instead of a.
  void radio.sync.apply(programme('2', ['b']));
  await radio.settled(radio.sync.apply({ version: '3', config: { enabled: true }, audios: null }));
  expect(radio.store.getState().version).toBe('3');
  expect(radio.ready()).toEqual(['b']);
});

test('a radio that is switched on with new songs doesn’t begin with the old ones', async () => {
  const radio = await radioOn();
  await radio.apply('1', ['old', 'both']);
  await radio.apply('2', ['old', 'both'], false);
  radio.device.server.hang(/audios\/(new|later)/);
  // Neither song of version 3 is there. Switching on now would play songs that the new programme
  // no longer has, so the radio stays off even after a minute.
  void radio.sync.apply(programme('3', ['new', 'later']));
  await radio.settled(Promise.resolve(), MINUTE);
  expect(radio.store.getState().config?.enabled).toBe(false);
  // What is there of the next one is enough.
  void radio.sync.apply(programme('4', ['new', 'both']));
  await radio.settled(Promise.resolve(), 1000);
  expect(radio.store.getState()).toMatchObject({ version: '4', config: { enabled: true } });
  expect(radio.ready()).toEqual(['both']);

  // The old songs go, also when a restart comes before the new ones are there.
  radio.sync.rest();
  const after = await radioOn(radio.device.restart());
  after.sync.fetchMissing();
  await after.settled(Promise.resolve());
  // The file of old is gone though the restart came before new had arrived, and both was kept.
  expect(after.files()).toEqual(['both.mp3', 'new.mp3']);
});

test('a song that the player refuses comes anew, once for each version', async () => {
  const radio = await radioOn();
  // Applies a version, then refuses a three times, two minutes apart. The requests are emptied
  // after the apply, so the result holds only what the refusals caused.
  const comings = async (audio: RadioAudioEntry, version: string) => {
    await radio.apply(version, [audio, 'b']);
    radio.device.server.requests.length = 0;
    for (let play = 0; play < 3; play += 1) {
      radio.sync.reportRefused('a');
      await radio.settled(Promise.resolve(), 2 * MINUTE);
    }
    expect(radio.ready()).toEqual(['a', 'b']);
    return radio.fetched();
  };
  expect(await comings(song('a'), '1')).toEqual(['a']);
  // Version 2 has the same checksum, so its file was already fetched anew once and isn't asked for
  // again. Another checksum in version 3 gives the song a new chance.
  expect(await comings(song('a'), '2')).toEqual([]);
  expect(await comings(song('a', { checksum: 'another' }), '3')).toEqual(['a']);
});

test('a refused file plays on until another one has come, and one that is gone doesn’t', async () => {
  const radio = await radioOn();
  await radio.apply('1', ['a', 'b']);
  radio.device.server.isReachable = false;
  radio.sync.reportRefused('a');
  // Refused and lost differ in what may still play: the resolver goes on giving the path of a, but
  // null for b. Neither counts as ready.
  radio.sync.reportLost('b');
  const resolver = new AudioResolver(radio.store, async () => true);
  expect((await resolver.resolve('a'))?.path).toContain('a.mp3');
  expect(await resolver.resolve('b')).toBeNull();
  expect(radio.ready()).toEqual([]);
});

test('the smaller file of the next programme is no damaged one of this', async () => {
  const radio = await radioOn();
  // The same id with 8000 bytes now and 4000 in the next version.
  const [before, after] = [song('a', { sizeBytes: 2 * SONG_BYTES }), song('a', { checksum: 'new' })];
  radio.device.server.answer(/audios\/a/, serveFile('a'.padEnd(2 * SONG_BYTES)));
  await radio.apply('1', [before]);
  radio.device.server.answer(/audios\/a/, serveFile('a'.padEnd(SONG_BYTES)));
  radio.device.server.hang(/audios\/b/);
  void radio.sync.apply(programme('2', ['b', after]));
  await radio.settled(Promise.resolve());
  expect(radio.store.getState().version).toBe('1');
  // The hanging b keeps version 1 in force while the shorter a arrives. Measured by the size in
  // version 1 alone, its 4000 bytes would look like half a file.
  expect(await radio.downloader.hasLost(radio.sync.describe(before))).toBe(false);
});

test('a switch-off interrupts the songs that are still on their way', async () => {
  const radio = await radioOn();
  await radio.apply('1', ['a']);
  radio.device.server.hang(/audios/);
  const slow = radio.sync.apply(programme('2', ['b', 'c']));
  await radio.settled(Promise.resolve(), 1000);
  expect(await radio.apply('3', ['b', 'c'], false)).toMatchObject({ applied: true });
  // The interrupted call resolves with applied false; it doesn't reject.
  expect(await slow).toMatchObject({ applied: false });
  // Version 2 is older than the 3 in force, so a late copy of it changes nothing.
  expect(await radio.apply('2', ['b', 'c'])).toMatchObject({ skipped: true });
});

test('a switch doesn’t wait for a song that is missing anyway, and the song comes later', async () => {
  const radio = await radioOn();
  radio.lost.add('b');
  await radio.apply('1', ['a', 'b']);
  let isSlow = true;
  // From a refusal to an answer that doesn't come: a request for b now hangs until isSlow is
  // cleared. A switch that waited for b couldn't take effect within the second that each round
  // allows.
  radio.device.server.answer(/audios\/b/, (request) =>
    isSlow ? new Promise(() => undefined) : serveFile('b'.padEnd(SONG_BYTES))(request),
  );
  for (const [version, isOn] of [
    ['2', false],
    ['3', true],
  ] as const) {
    void radio.sync.apply(programme(version, ['a', 'b'], isOn));
    await radio.settled(Promise.resolve(), 1000);
    expect(radio.store.getState()).toMatchObject({ version, config: { enabled: isOn } });
  }
  isSlow = false;
  await radio.settled(Promise.resolve(), 2 * MINUTE);
  expect(radio.ready()).toEqual(['a', 'b']);
});

test('a song that was missed comes by itself, and the server is told', async () => {
  const radio = await radioOn();
  radio.lost.add('b');
  expect(await radio.apply('1', ['a', 'b'])).toMatchObject({ applied: true, missing: ['b'] });
  await radio.settled(Promise.resolve(), 24 * 60 * MINUTE);
  const attempts = radio.fetched().filter((id) => id === 'b').length;
  // A try every minute would make 1440 in a day, so the pauses between tries have to be much
  // longer on average.
  expect(attempts).toBeLessThan(100);
  // AudioFetcher remembers the ids that failed within a version, so a day of failures is told
  // once.
  expect(radio.told.filter((line) => line.startsWith('radio.download_failed'))).toHaveLength(1);

  radio.lost.clear();
  radio.sync.fetchMissing();
  await radio.settled(Promise.resolve(), 1000);
  expect(radio.ready()).toEqual(['a', 'b']);
  expect(radio.onRecovered).toHaveBeenCalledOnce();

  radio.sync.reportLost('a');
  expect(radio.ready()).toEqual(['b']);
  // After reportLost no call to fetchMissing is needed; the song returns by itself within two
  // minutes.
  await radio.settled(Promise.resolve(), 2 * MINUTE);
  expect(radio.ready()).toEqual(['a', 'b']);
});

test('what a restart interrupts goes on after it, without fetching a song twice', async () => {
  const before = await radioOn();
  before.device.server.hang(/audios\/c/);
  // Without a checksum a can't be compared with anything, and must still count as there after the
  // restart.
  void before.sync.apply(programme('1', [song('a', { checksum: null }), 'b', 'c']));
  await before.settled(Promise.resolve(), 1000);
  before.sync.rest();

  const after = await radioOn(before.device.restart());
  after.sync.fetchMissing();
  await after.settled(Promise.resolve());
  expect(after.fetched()).toEqual(['c']);
  expect(after.store.getState().version).toBe('1');
  expect(after.ready()).toEqual(['a', 'b', 'c']);
  // Once the programme is complete, its copy under the other key has to go.
  expect(after.device.storage.entries.has('next')).toBe(false);
});

test('on a weak line a long mix comes, though there is a new programme every hour', async () => {
  const radio = await radioOn();
  const mix = song('mix', { sizeBytes: 200_000 });
  // Each answer breaks off after 6000 of 200,000 bytes, so at least 34 are needed. That works only
  // if a download goes on where the last one ended, also under a new version, since the checksum
  // of the mix stays the same.
  radio.device.server.answer(/mix/, serveFile(Buffer.alloc(200_000, 'mix'), { breakAfter: 6000 }));
  for (let hour = 0; hour < 12 && !radio.ready().includes('mix'); hour += 1) {
    // Starting from 100 keeps all versions equally long, so they rise as text too: v9 would come
    // after v10.
    await radio.settled(radio.sync.apply(programme(`v${100 + hour}`, ['a', mix])), 60 * MINUTE);
  }
  expect(radio.ready()).toEqual(['a', 'mix']);
});

test('a file that got lost comes back also after a power cut between two writes', async () => {
  // Each round cuts the power after one more write, so that the break falls between different
  // steps of the first programme.
  for (let writes = 0; writes < 16; writes += 1) {
    const first = await radioOn();
    const lostPower = first.device.losePower(writes, () => first.apply('1', ['a', 'b']));
    await vi.advanceTimersByTimeAsync(10_000);
    const after = await radioOn(await lostPower);
    await after.apply('1', ['a', 'b']);
    // Deleted behind the service's back, so that only reportLost can tell it.
    after.device.files.disk.delete('file:///data/documents/radio-audios/a.mp3');
    after.sync.reportLost('a');
    await after.settled(Promise.resolve(), 3 * MINUTE);
    expect(after.ready(), `after ${writes} writes`).toEqual(['a', 'b']);
  }
});

test('whenever the power goes, the stored programme has its songs', async () => {
  for (let writes = 0; writes < 40; writes += 1) {
    const first = await radioOn();
    await first.apply('1', ['a', 'b']);
    const lostPower = first.device.losePower(writes, () => first.apply('2', ['b', 'c']));
    await vi.advanceTimersByTimeAsync(10_000);
    const after = await radioOn(await lostPower);
    const { version } = after.store.getState();
    // Either version may have survived the cut, but the one that did must have its songs ready,
    // not a mixture of the two.
    expect(after.ready(), `after ${writes} writes`).toEqual(version === '1' ? ['a', 'b'] : ['b', 'c']);
    // Further files may lie there, such as those of the other version that weren't removed yet, so
    // this asks only for the ready ones.
    expect(after.files()).toEqual(expect.arrayContaining(after.ready().map((id) => `${id}.mp3`)));
  }
});

test('on a full disk the old songs make room for the new ones', async () => {
  const radio = await radioOn();
  await radio.apply('1', ['a', 'b', 'c']);
  const { disk } = radio.device.files;
  // Room for 100 bytes, where a song needs 4000. Each download fails until the fetcher's makeRoom
  // has deleted something that the new programme doesn't need, and is then tried again.
  disk.capacity = disk.usedSpace + 100;
  expect(await radio.apply('2', ['d', 'e'])).toMatchObject({ applied: true });
  await radio.settled(Promise.resolve(), 10 * MINUTE);
  expect(radio.files()).toEqual(['d.mp3', 'e.mp3']);
  expect(radio.ready()).toEqual(['d', 'e']);
});

test('a whole programme waits for the disk, when it has nothing to give up', async () => {
  const radio = await radioOn();
  await radio.apply('1', ['a', 'b']);
  radio.device.files.fillDisk();
  // All that could be deleted belongs to the new programme as well, so there is no room to make.
  // The programme in force is whole and plays on, and the new one waits for c.
  expect(await radio.apply('2', ['a', 'b', 'c'])).toMatchObject({ applied: false, missing: ['c'] });
  expect(radio.told).toContain('radio.sync_deferred storage_full');
  radio.device.files.disk.capacity = Infinity;
  await radio.settled(Promise.resolve(), 2 * MINUTE);
  expect(radio.store.getState().version).toBe('2');
});

test('a new screen plays what its disk has room for', async () => {
  const radio = await radioOn();
  const { disk } = radio.device.files;
  // Room for 10,000 bytes: two songs take 8000, and the third lacks 2000. Unlike a radio with a
  // whole programme, a new one starts with what it has.
  disk.capacity = disk.usedSpace + 2.5 * SONG_BYTES;
  expect(await radio.apply('1', ['a', 'b', 'c'])).toMatchObject({ applied: true, missing: ['c'] });
  radio.device.server.requests.length = 0;
  await radio.settled(Promise.resolve(), 60 * MINUTE);
  // Only c is tried again. If a or b gave way to it, they would turn up here in turn.
  expect(new Set(radio.fetched())).toEqual(new Set(['c']));
  expect(radio.ready()).toEqual(['a', 'b']);
  disk.capacity = Infinity;
  await radio.settled(Promise.resolve(), 60 * MINUTE);
  expect(radio.ready()).toEqual(['a', 'b', 'c']);
});

test('an id that leads out of the directory stays missing, and touches nothing', async () => {
  const radio = await radioOn();
  // Where ../login with .mp3 would lead from the directory of the songs.
  const mine = 'file:///data/documents/login.mp3';
  radio.device.files.put(mine, 'mine');
  const ids = ['../login', '..%2Flogin', 'a/b', ''];
  expect(await radio.apply('1', ['a', ...ids])).toMatchObject({ applied: true, missing: ids });
  // Now the odd ids are to be removed, and the removal must not follow them to a file outside
  // either.
  await radio.apply('2', ['a']);
  expect(radio.device.files.disk.read(mine)).toHaveLength(4);
  // The fetcher leaves out ids that aren't plain file names, so the server isn't even asked for
  // them.
  expect(radio.fetched()).toEqual(['a']);
});

test.each<[string, (device: MemoryDevice) => void]>([
  ['slow', ({ storageThread }) => void (storageThread.callMs = 10_000)],
  ['failing', ({ storage }) => storage.fail('get', { times: 1 })],
])('what a %s disk tells after a removal doesn’t come back', async (_, trouble) => {
  const before = await radioOn();
  await before.apply('2', ['a']);
  const busy = await radioOn(before.device.restart(), trouble);
  const late = busy.sync.apply({ version: '3', config: { enabled: true }, audios: null });
  // Forget begins while the stored programme may still be unread. What the disk tells later, or
  // the late update wants, must not fill the store again.
  await busy.settled(busy.sync.forget(), 10 * MINUTE);
  await late;
  busy.device.storageThread.callMs = 0;
  expect(busy.store.getState()).toMatchObject({ version: null, config: null, audios: [] });
  expect(busy.device.storage.entries.size).toBe(0);
  // Version 1 is older than those before, yet it is accepted: the removal also forgets which
  // version was the last.
  expect(await busy.apply('1', ['z'])).toMatchObject({ applied: true });
});

test('after a removal nothing is left, also of what was on its way', async () => {
  const radio = await radioOn();
  await radio.apply('1', ['a']);
  radio.device.server.hang(/audios\/c/);
  void radio.sync.apply(programme('2', ['b', 'c']));
  await radio.settled(Promise.resolve(), 1000);
  const gone = radio.sync.forget();
  // Checked before the clock moves: the store is empty at once, while files and storage may take
  // their time.
  expect(radio.store.getState()).toMatchObject({ version: null, config: null, audios: [] });
  // A whole day passes, so that any retry still planned would show itself by a file or a stored
  // entry.
  await radio.settled(gone, 24 * 60 * MINUTE);
  expect(radio.files()).toEqual([]);
  expect(radio.device.storage.entries.size).toBe(0);
  expect(await radio.apply('1', ['z'])).toMatchObject({ applied: true });
});
