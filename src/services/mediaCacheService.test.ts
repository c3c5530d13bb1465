/*
 * Drives MediaCacheService as a whole on a device in memory, whose server, network, storage and
 * files the tests set up and look into. The clock is faked, so waits pass only when a test
 * advances it. Each test begins with an empty device; calling start again with device.restart()
 * plays a restart that keeps files and storage but builds rooms and service anew. The tests share
 * device, rooms and cache, and start reassigns all three.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';

import { sleep } from '../lib/sleep';
import { createMemoryDevice, type MemoryDevice } from '../platform/memory';
import { serveFile } from '../platform/memory/serveFile';
import type { Media } from './media/Media';
import { makeRooms, type CacheRooms } from './mediaCache/rooms';
import { MediaCacheService } from './mediaCacheService';

const URL = 'https://cdn.example.com/medias/picture.jpg';
const media: Media = { id: 'picture', title: 'Picture', type: 'image', url: URL };

let device: MemoryDevice;
let rooms: CacheRooms;
let cache: MediaCacheService;

/**
 * What a test has taken out of rooms or cache before calling this belongs to the former run.
 * Callbacks have to be registered again afterwards too, as they were given to the former service.
 */
function start(on: MemoryDevice): void {
  device = on;
  rooms = makeRooms(device);
  cache = new MediaCacheService(rooms);
}

beforeEach(() => {
  // The fixed date is what the expected downloaded_at below and the jumps to later dates count
  // from.
  vi.useFakeTimers({ now: new Date('2025-03-01T12:00:00Z') });
  start(createMemoryDevice());
});

/**
 * Leaves a list of two: the picture with its file, and an item without a URL that can't have one.
 * The second shows that entries without a file are left out of counts and reports.
 */
async function downloaded(): Promise<Media> {
  device.server.answer(URL, { body: 'picture' });
  const done = await cache.downloadMedia(media);
  await cache.saveCachedMediaList([done, { id: 'b', type: 'image', title: 'b' }]);
  return done;
}

const isThere = ({ localPath = '' }: Media) => rooms.directory.holds(localPath);

test('tells players and the server which files are there', async () => {
  const done = await downloaded();
  // Another token in the query still leads to the same file.
  expect(await cache.getLocalPathForUrl(`${URL}?token=anew`)).toBe(done.localPath);
  // The body 'picture' has 7 characters, one byte each.
  expect(await cache.getCacheSize()).toBe(7);
  expect(await cache.getDownloadedMediaStatusList()).toEqual([
    { media_id: 'picture', status: 'downloaded', file_size: 7, downloaded_at: '2025-03-01T12:00:00.000Z' },
  ]);

  // The record still says downloaded here, so both answers below have to come from a look at the
  // disk.
  await device.files.delete(done.localPath ?? '');
  expect(await cache.getLocalPathForUrl(URL)).toBeNull();
  expect(await cache.getDownloadedMediaStatusList()).toEqual([]);
});

describe('a file that can’t be shown', () => {
  test('is fetched again when it has vanished, as soon as that is possible', async () => {
    const done = await downloaded();
    const heard: unknown[] = [];
    cache.onFileCorrected(({ id, isDownloaded }) => heard.push([id, isDownloaded]));
    await device.files.delete(done.localPath ?? '');
    device.server.isReachable = false;
    // The download fails, so the report gives back the very object it was handed. By then the
    // listeners and the stored list already know that the file is gone.
    expect(await cache.reportUnplayableFile(done)).toBe(done);
    expect(heard).toEqual([['picture', false]]);
    expect((await cache.getCachedMediaList())[0]).toMatchObject({ id: 'picture', isDownloaded: false });

    device.server.isReachable = true;
    // No pause applies, since only a replacement that succeeded starts one.
    expect(await cache.reportUnplayableFile(done)).toMatchObject({ isDownloaded: true });
    expect(await isThere(done)).toBe(true);
    // The second report tells once more that the file is missing before it fetches, so only the
    // last entry is compared.
    expect(heard.at(-1)).toEqual(['picture', true]);
  });

  test('is not fetched again when only a former playlist has it', async () => {
    const done = await downloaded();
    await cache.saveCachedMediaList([{ id: 'b', type: 'image', title: 'b' }]);
    await device.files.delete(done.localPath ?? '');
    await cache.reportUnplayableFile(done);
    // The one request is the first download: no entry of the stored list has this URL any more, so
    // the report ends before fetching.
    expect(device.server.requests).toHaveLength(1);
  });

  test('is replaced when it fails again and again', async () => {
    const done = await downloaded();
    device.files.put(done.localPath ?? '', 'damaged');
    // The first failure of a file that is there only counts; the second one replaces it.
    await cache.reportUnplayableFile(done);
    expect(device.server.requests).toHaveLength(1);

    await cache.reportUnplayableFile(done);
    expect(await device.files.readText(done.localPath ?? '')).toBe('picture');
    expect((await cache.getCachedMediaList())[0]).toMatchObject({
      isDownloaded: true,
      localPath: done.localPath,
    });

    // Another one doesn't mend it either, and the television restarts every night.
    let requests = device.server.requests.length;
    const hours: number[] = [];
    for (let hour = 1; hour <= 24 * 14; hour++) {
      // One millisecond over the hour, so that a pause of whole hours has run out when the reports
      // come.
      await vi.advanceTimersByTimeAsync(3_600_001);
      if (hour % 24 === 0) {
        // A restart loses the failures and the stopwatch held in memory. The pauses can only last
        // beyond it through the number of replacements and the date in the stored list.
        start(device.restart());
        device.server.answer(URL, { body: 'picture' });
        // The server of the restarted device counts its requests from zero.
        requests = 0;
      }
      const [stored = done] = await cache.getCachedMediaList();
      // Two reports, because after a restart a single one would not reach the limit of failures.
      for (let failure = 0; failure < 2; failure++) await cache.reportUnplayableFile(stored);
      if (device.server.requests.length > requests) hours.push(hour);
      requests = device.server.requests.length;
    }
    // The pause doubles with each replacement. The one at hour 0 is followed by 1 hour, then 2, 4,
    // 8 and so on up to 128, which ends at hour 255. The next would be 256 hours but is capped at
    // 168, so it ends at hour 423, after the 336 hours of the loop.
    expect(hours).toEqual([1, 3, 7, 15, 31, 63, 127, 255]);

    const [stored = done] = await cache.getCachedMediaList();
    const anew = await cache.downloadMedia(stored, { isForced: true });
    await cache.saveCachedMediaList([anew]);
    for (let failure = 0; failure < 2; failure++) await cache.reportUnplayableFile(anew);
    // One request is the forced download, the other the replacement after two failures. The file
    // is dated now, so the replacement would be too soon if the new download had kept the old
    // number of replacements.
    expect(device.server.requests).toHaveLength(requests + 2);
  });
});

describe('a new playlist', () => {
  const film: Media = { id: 'film', title: '', type: 'video', url: 'https://a.tv/film.mp4', isActive: true };

  test('lets go of the former one’s files when it has its own', async () => {
    const done = await downloaded();
    device.server.answer(film.url ?? '', { status: 503 });
    await cache.saveCachedMediaList([film]);
    const first = cache.ensureAllDownloaded([film]);
    await vi.advanceTimersByTimeAsync(20_000);
    await first;
    await cache.reconcileAllMediasOnDisk();
    // The new playlist has no file yet, so the former picture is still needed although the list no
    // longer names it.
    expect(await isThere(done)).toBe(true);

    device.server.answer(film.url ?? '', { body: 'film' });
    await vi.advanceTimersByTimeAsync(20_000);
    expect((await cache.ensureAllDownloaded([film]))[0]?.isDownloaded).toBe(true);
    expect(await isThere(done)).toBe(false);
  });

  test('brings what can be shown soonest to a screen that has nothing', async () => {
    // One file at a time.
    device.network.change({ type: 'cellular' });
    device.server.answer(/./, { body: 'file' });
    const all = cache.ensureAllDownloaded([film, media], undefined, 0);
    await vi.advanceTimersByTimeAsync(5_000);
    await all;
    // The film comes first in the list, yet the picture is fetched first.
    expect(device.server.requests.map(({ url }) => url)).toEqual([media.url, film.url]);
  });

  test('is given up for now when the network is gone', async () => {
    device.network.change({ isConnected: false });
    const ended = vi.fn();
    void cache.ensureAllDownloaded([film, media]).then(ended);
    // Far too short for any wait of seconds: the promise has to settle without the network coming
    // back.
    await vi.advanceTimersByTimeAsync(100);
    expect(ended).toHaveBeenCalled();
  });

  test('gets a long film on a weak line piece by piece, over a restart too, and tells nobody of a failure', async () => {
    // At 70,000 bytes a connection, the 4,200,000 bytes take at least 60 connections.
    const bytes = Buffer.alloc(4_200_000, 'film\0');
    const long = { ...film, size: bytes.length };
    const failed = vi.fn();
    // Has to be called after each start, as the callback goes with the service and the answers
    // with the device.
    const connect = (connections: number) => {
      cache.setDownloadFailedCallback(failed);
      const serve = serveFile(bytes, { breakAfter: 70_000 });
      let count = 0;
      device.server.answer(film.url ?? '', (request) => {
        count += 1;
        // After some of its cuts the line needs a moment.
        if (count % 10 === 0 || count > connections) throw new Error('Network request failed');
        return serve(request);
      });
    };
    // Every tenth connection fails, so at most 45 of the 50 deliver: 3,150,000 bytes, too few for
    // the whole film. The restart therefore falls in the middle of it.
    connect(50);
    void cache.ensureAllDownloaded([long]);
    await vi.advanceTimersByTimeAsync(20_000);
    expect(failed).not.toHaveBeenCalled();

    start(device.restart());
    connect(Infinity);
    const all = cache.ensureAllDownloaded([long]);
    await vi.advanceTimersByTimeAsync(60_000);
    const [done = film] = await all;
    expect(await device.files.readText(done.localPath ?? '')).toBe(bytes.toString());
    // Takes the first number of the range header, where the request resumes. Without that header
    // the value is 0 and the test fails, so a film begun from scratch doesn't pass.
    expect(Number(/\d+/.exec(device.server.requests[1]?.headers['range'] ?? ''))).toBeGreaterThan(1_400_000);
    expect(failed).not.toHaveBeenCalled();
    // A part left over from the pieces would be a second name.
    expect(await rooms.directory.names()).toHaveLength(1);
  });

  test('doesn’t fetch again what the owner has just removed', async () => {
    // The film's request gets no answer, so it is still open when the later playlists come.
    device.server.hang(film.url ?? '');
    device.server.answer(URL, { body: 'picture' });
    void cache.ensureAllDownloaded([film]);
    await vi.advanceTimersByTimeAsync(1_000);
    // Waits for the same film.
    void cache.ensureAllDownloaded([film, { ...media, id: 'other' }]);
    await vi.advanceTimersByTimeAsync(1_000);
    // This list lacks the film, which two earlier calls are still waiting for. Neither of them may
    // ask for it again, and its open transfer has to end.
    await cache.ensureAllDownloaded([media]);
    await vi.advanceTimersByTimeAsync(60_000);
    expect(device.server.requests.filter(({ url }) => url === film.url)).toHaveLength(1);
    expect(rooms.running.count).toBe(0);
  });

  test('takes the line from the former one', async () => {
    const former = Array.from({ length: 9 }, (_, i) => ({
      ...film,
      id: `${i}`,
      url: `https://a.tv/${i}.mp4`,
    }));
    // Set before the answer for the film, which is the one URL that gets through.
    device.server.hang(/./);
    device.server.answer(film.url ?? '', { body: 'film' });
    void cache.ensureAllDownloaded(former);
    await vi.advanceTimersByTimeAsync(1000);
    expect(rooms.running.count).toBeGreaterThan(0);

    // Awaited without moving the clock, so the new film can't depend on a hung transfer running
    // into a time limit.
    expect((await cache.ensureAllDownloaded([film]))[0]?.isDownloaded).toBe(true);
    const { length } = device.server.requests;
    await vi.advanceTimersByTimeAsync(600_000);
    // Ten minutes bring no further request, so no retry of the former playlist is left waiting.
    expect(device.server.requests).toHaveLength(length);
    expect(rooms.running.count).toBe(0);
  });
});

describe('the pictures of layouts', () => {
  const LOGO = 'https://cdn.example.com/layouts/logo.png?v=2';

  test('are fetched once and then come from the disk, also right after a start without a network', async () => {
    device.server.answer(LOGO, { body: 'logo' });
    // Both calls are made before either has a file, so they have to share one download.
    const paths = await Promise.all([cache.ensureImageCached(LOGO), cache.ensureImageCached(LOGO)]);
    expect(new Set(paths).size).toBe(1);
    expect(device.server.requests).toHaveLength(1);

    start(device.restart());
    cache.setDownloadsEnabled(false);
    expect(await cache.ensureImageCached(LOGO)).toBe(paths[0]);
    // This picture was never fetched, and with downloads off the answer is null instead of a
    // request.
    expect(await cache.ensureImageCached(URL)).toBeNull();
    expect(device.server.requests).toEqual([]);
  });

  test('stay while the page on the screen needs them, whatever the date, and for 30 days more', async () => {
    device.server.answer(/./, { body: 'logo' });
    // The empty URL and the repeated one don't count: two pictures remain.
    expect(await cache.prefetchImages([LOGO, '', LOGO, URL])).toBe(2);
    vi.setSystemTime(new Date('2040-01-01T12:00:00Z'));
    start(device.restart());
    // No page has named its pictures since the restart, so nothing is given up, even with the
    // clock years ahead.
    expect(await rooms.unneeded.delete()).toBe(0);

    // From here on the page does without the picture at URL, and its 30 days begin.
    await cache.prefetchImages([LOGO]);
    vi.setSystemTime(new Date('2040-01-31T12:00:00Z'));
    start(device.restart());
    // Exactly 30 days later it is still there; one more day, and it is the one file deleted.
    expect(await rooms.unneeded.delete()).toBe(0);
    vi.setSystemTime(new Date('2040-02-01T12:00:00Z'));
    expect(await rooms.unneeded.delete()).toBe(1);
    expect(await cache.ensureImageCached(LOGO)).not.toBeNull();
  });

  test('are not those of the playlist that comes after a removal', async () => {
    await downloaded();
    await cache.clearAll();
    await downloaded();
    await rooms.unneeded.delete();
    start(device.restart());
    await rooms.storedList.save([]);
    // With an empty list nobody needs the file. Were it still held as a picture of a layout, the
    // count would be 0.
    expect(await rooms.unneeded.delete()).toBe(1);
  });

  test('are fetched anew when their file is damaged, once an hour at most, and stay until then', async () => {
    device.server.answer(LOGO, { body: 'broken' });
    const path = (await cache.ensureImageCached(LOGO)) ?? '';
    device.server.isReachable = false;
    // No replacement can be had, so the caller gets null, but the damaged file isn't removed for
    // that.
    expect(await cache.ensureImageCached(LOGO, { isDamaged: true })).toBeNull();
    expect(await device.files.readText(path)).toBe('broken');
    device.server.isReachable = true;
    device.server.answer(LOGO, { body: 'logo' });
    expect(await cache.ensureImageCached(LOGO, { isDamaged: true })).toBe(path);
    expect(await device.files.readText(path)).toBe('logo');
    const requests = device.server.requests.length;
    // Within the hour the report of damage is answered with the file as it is.
    expect(await cache.ensureImageCached(LOGO, { isDamaged: true })).toBe(path);
    expect(device.server.requests).toHaveLength(requests);
  });

  test('are told apart by host and query, and are those of the logic before where nothing else is to be had', async () => {
    const foreign = ['https://a.example.com/logo.png', 'https://b.example.com/logo.png', LOGO];
    // Each body is the URL it was asked for, so the text of a file shows which request filled it.
    // Two pictures sharing one file would show the same text.
    device.server.answer(/./, ({ url }) => ({ body: url }));
    const paths = await Promise.all(foreign.map((url) => cache.ensureImageCached(url)));
    expect(await Promise.all(paths.map((path) => device.files.readText(path ?? '')))).toEqual(foreign);

    start(createMemoryDevice());
    const { directory } = rooms;
    await directory.ensureCacheDirReady();
    // Builds the name from hashUrl, which leaves out host and query. Pictures of layouts now get
    // another name, which is why the last call doesn't give this path.
    const former = directory.fileFor(await directory.hashUrl(LOGO), LOGO, 'image');
    await device.files.writeText(former, 'logo');
    start(device.restart());
    device.server.isReachable = false;
    // The playlist has come whole before the page shows.
    await rooms.storedList.save([]);
    expect(await rooms.unneeded.delete()).toBe(0);
    // Offline, the file under the former name is better than none; once the server answers, a
    // picture of its own is fetched.
    expect(await cache.ensureImageCached(LOGO)).toBe(former);
    device.server.isReachable = true;
    device.server.answer(LOGO, { body: 'newest logo' });
    expect(await cache.ensureImageCached(LOGO)).not.toBe(former);
  });

  test('come from their URL when the answer is no picture', async () => {
    device.server.answer(LOGO, { body: '<html>', headers: { 'Content-Type': 'text/html' } });
    expect(await cache.ensureImageCached(LOGO)).toBeNull();
    // The HTML page must not stay on the disk either, where it would pass for the picture at the
    // next call.
    expect(await cache.getCacheSize()).toBe(0);
  });
});

describe('on request', () => {
  const other: Media = {
    id: 'other',
    title: '',
    type: 'image',
    url: 'https://a.tv/other.jpg',
    isActive: true,
  };

  test('the file of an item goes that has left the playlist, once it has left the screen', async () => {
    const done = await downloaded();
    const path = done.localPath ?? '';
    // The stored list still has the item, so its file is needed and stays.
    await cache.deleteMedia(done);
    expect(await isThere(done)).toBe(true);

    await cache.saveCachedMediaList([]);
    cache.markFileInUse(path);
    const givenUp = cache.deleteMedia(done);
    // The waits of deleteMedia add up to 2 + 4 + 8 = 14 seconds. The file is in use at the last
    // look too, so it is left alone.
    await vi.advanceTimersByTimeAsync(14_000);
    await givenUp;
    expect(await isThere(done)).toBe(true);

    const deleted = cache.deleteMedia(done);
    await vi.advanceTimersByTimeAsync(1_000);
    // Let go after 1 second, in the middle of the first wait; the look at 2 seconds finds it free
    // and deletes it.
    cache.unmarkFileInUse(path);
    await vi.advanceTimersByTimeAsync(1_000);
    await deleted;
    expect(await isThere(done)).toBe(false);
  });

  test('files go that have lain there unneeded for a week', async () => {
    const done = await downloaded();
    const left = `${cache.getCacheDirectory()}left.jpg`;
    device.files.put(left, 'of a former playlist');
    await cache.clearOldCache();
    expect(await rooms.directory.holds(left)).toBe(true);

    // Eight days later both files are older than a week. The picture stays because the stored list
    // names it; the other is in no list.
    vi.setSystemTime(new Date('2025-03-09T12:00:00Z'));
    await cache.clearOldCache();
    expect(await isThere(done)).toBe(true);
    expect(await rooms.directory.holds(left)).toBe(false);
  });

  test('a new list is told what it has, what it lacks and what it drops', async () => {
    const done = await downloaded();
    expect([cache.isMediaReady(done), cache.isMediaReady(other)]).toEqual([true, false]);
    const ids = async (medias: Media[]) => {
      const changes = await cache.compareAndProcessMediaList(medias, [done]);
      const lists = [changes.toKeep, changes.toDownload, changes.toDelete, changes.processedList];
      return lists.map((list) => list.map(({ id }) => id).join(' '));
    };
    // In the order keep, download, delete, processed. The repeated item is downloaded once but
    // keeps both its places in the processed list.
    expect(await ids([other, media, other])).toEqual(['picture', 'other', '', 'other picture other']);
    expect(await ids([other])).toEqual(['', 'other', 'picture', 'other']);
    // The same id at another address means a download, not a deletion and an addition.
    expect(await ids([{ ...media, url: 'https://a.tv/moved.jpg' }])).toEqual(['', 'picture', '', 'picture']);

    await device.files.delete(done.localPath ?? '');
    expect(await cache.isMediaReadyAsync(done)).toBe(false);
    // The old list still calls the file downloaded, so the comparison must have looked at the
    // disk.
    expect(await ids([media])).toEqual(['', 'picture', '', 'picture']);
  });

  test('the files of the playlist are held against their records', async () => {
    const done = await downloaded();
    // Only the picture is checked; the second item of the list has no file.
    expect(await cache.verifyAllMediaIntegrity()).toEqual({
      totalChecked: 1,
      corruptedFound: 0,
      integrityPassed: 1,
    });
    await device.files.writeText(done.localPath ?? '', '');
    expect(await cache.verifyAllMediaIntegrity()).toMatchObject({ corruptedFound: 1, integrityPassed: 0 });
    expect((await cache.getCachedMediaList())[0]?.isDownloaded).toBe(false);
  });
});

test('the types that earlier versions have stored are corrected once', async () => {
  // Lets the work begun by the first start finish. Clearing the storage then also removes the
  // marker it has set, so that the migration runs again after the restart.
  await vi.advanceTimersByTimeAsync(100);
  const key = '@media_cache_film';
  const film = { id: 'film', title: '', type: 'image', url: 'https://a.tv/film.mp4', order: 3 };
  device.storage.entries.clear();
  // The second entry can't be parsed. It is skipped and doesn't keep the film from being
  // corrected.
  device.storage.entries.set(key, JSON.stringify(film)).set('@media_cache_odd', '{');
  start(device.restart());
  await vi.advanceTimersByTimeAsync(100);
  // The field order comes through as well: only the type is rewritten.
  expect(JSON.parse(device.storage.entries.get(key) ?? '')).toEqual({ ...film, type: 'video' });

  device.storage.entries.set(key, 'untouched');
  start(device.restart());
  await vi.advanceTimersByTimeAsync(100);
  expect(device.storage.entries.get(key)).toBe('untouched');
});

test('a removed screen leaves nothing behind, also not of what is on its way', async () => {
  await downloaded();
  await cache.ensureImageCached(URL);
  const film = 'https://cdn.example.com/film.mp4';
  // From now on every answer takes a second, so the clearing at half a second meets open
  // transfers.
  device.server.answer(/cdn\.example/, async () => {
    await sleep(1_000);
    return { body: 'film' };
  });
  const pictures = [1, 2, 3, 4, 5, 6].map((each) => `https://cdn.example.com/${each}.jpg`);
  void cache.prefetchImages(pictures);
  const late = cache
    .downloadMedia({ id: 'film', type: 'video', url: film })
    .catch((error: Error) => error.message);
  await vi.advanceTimersByTimeAsync(500);

  // The clock stands still meanwhile, so the transfers have to be broken off; waiting for their
  // answers would never end.
  await cache.clearAll();

  expect(await late).toBe('STALE_SESSION');
  // Gives late answers and retries time to write something, which the two checks below would find.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await cache.getCacheSize()).toBe(0);
  // Keys with 'migration' may stay, since the migration is done once for the screen, whoever owns
  // it.
  expect([...device.storage.entries.keys()].filter((key) => !key.includes('migration'))).toEqual([]);
});

test('files are named by their object, never by a path out of the directory', async () => {
  const { directory } = rooms;
  const hash = await directory.hashUrl('https://a.example.com/file.jpg?token=1');
  expect(await directory.hashUrl('https://a.example.com/file.jpg?token=2')).toBe(hash);
  // The service may move.
  expect(await directory.hashUrl('https://b.example.com/file.jpg')).toBe(hash);
  const nameOf = (url: string) => directory.fileFor('x', url, 'image').replace(directory.path, '');
  // The text behind the last dot of the whole URL counts, query included, so 'file.jpeg?v=1.5'
  // ends in '.5'. The other three have nothing usable there and get the 'jpg' of an image.
  expect(
    ['https://a.tv/file.jpeg?v=1.5', 'https://loja.tv/a', 'https://a.tv/b.%2F', 'https://a.tv/a.webpx'].map(
      nameOf,
    ),
  ).toEqual(['x.5', 'x.jpg', 'x.jpg', 'x.jpg']);

  device.digests.available = false;
  // Without digests each step multiplies by 31 and adds the character code: 97, then 97 × 31 + 98
  // = 3,105, then 3,105 × 31 + 99 = 96,354. File names rest on this value, so another formula
  // would no longer find the files.
  expect(await directory.hashUrl('abc')).toBe('96354');
});

test('a file that the player has once named after its host too is found again without its record', async () => {
  const { directory } = rooms;
  const url = 'https://a.example.com/film.mp4?v=1';
  // Hashes host, path and query, unlike hashUrl, so the file lies under a name that hashUrl
  // wouldn't lead to.
  const path = directory.fileFor(await directory.hashString('a.example.com/film.mp4?v=1'), url, 'video');
  device.files.put(path, 'film');
  const film: Media = { id: 'film', type: 'video', url };
  expect((await cache.reconcileMediaState(film)).localPath).toBe(path);
  start(device.restart());
  await vi.advanceTimersByTimeAsync(100);
  // No answer is set for this URL, so the path can only come from the file on the disk.
  expect((await cache.ensureAllDownloaded([film]))[0]?.localPath).toBe(path);
});
