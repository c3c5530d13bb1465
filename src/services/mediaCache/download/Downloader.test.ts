import { createHash } from 'node:crypto';

import { beforeEach, describe, expect, test, vi } from 'vitest';

import { createMemoryDevice } from '../../../platform/memory';
import { serveFile } from '../../../platform/memory/serveFile';
import { AndroidLogger } from '../../logging/AndroidLogger';
import type { Media } from '../../media/Media';
import { verifyDownloadedMedia } from '../../mediaIntegrity';
import { makeRooms, type CacheRooms } from '../rooms';

const URL = 'https://cdn.example.com/medias/clip.mp4?token=1';
const media: Media = { id: 'clip', title: 'Clip', type: 'video', url: URL };
const optimized = (optimization: object): Media => ({ ...media, metadata: { optimization } });

let device: ReturnType<typeof createMemoryDevice>;
let rooms: CacheRooms;
let events: string[];

beforeEach(() => {
  vi.useFakeTimers();
  device = createMemoryDevice();
  rooms = makeRooms(device);
  events = [];
  rooms.events.onDownloadStartedCallback = ({ attempt }) => events.push(`started ${attempt}`);
  rooms.events.onDownloadCompletedCallback = ({ file_size }) => events.push(`completed ${file_size}`);
  rooms.events.onDownloadFailedCallback = ({ error_code, attempt }) =>
    events.push(`failed ${error_code} ${attempt}`);
});

const download = (wanted: Media, options?: { isForced?: boolean }) =>
  rooms.downloader.downloadMedia(wanted, options);
const code = (wanted: Media) =>
  download(wanted).then(
    () => 'ok',
    (error: Error) => error.message,
  );
const filesOnDisk = () => rooms.directory.names();
const contentOf = ({ localPath = '' }: Media) => device.files.readText(localPath);

describe('a download', () => {
  test('puts the whole file at its place and tells the server', async () => {
    device.server.answer(URL, { body: 'whole film' });

    const done = await download(media);

    expect(done).toMatchObject({ isDownloaded: true, fileSize: 10, downloadSourceUrl: URL });
    expect(await contentOf(done)).toBe('whole film');
    expect(await filesOnDisk()).toHaveLength(1);
    expect(events).toEqual(['started 1', 'completed 10']);
    // The same object by another address.
    const again = await download({
      ...media,
      id: 'other',
      url: `${URL}&Signature=x`,
    });
    expect(again.localPath).toBe(done.localPath);
    expect(device.server.requests).toHaveLength(1);
  });

  test.each([
    [
      'a portal’s page',
      { body: '<html>Login</html>', headers: { 'content-type': 'text/html' } },
      {},
      /Not a media/,
    ],
    [
      'a portal’s plain words',
      { body: 'Faça login para navegar.', headers: { 'content-type': 'text/plain' } },
      {},
      /Not a media/,
    ],
    ['a page without a type', { body: '\n<!DOCTYPE html><p>' }, {}, /Not a media/],
    ['a wrong length', { body: 'half', headers: { 'content-length': '8' } }, {}, /Size mismatch/],
    ['an unexpected size', { body: 'half' }, { optimizedSize: 8 }, /Size mismatch/],
    ['a wrong digest', { body: 'half' }, { md5: '0'.repeat(32) }, /MD5 checksum mismatch/],
    ['nothing', { body: '' }, {}, /Empty file/],
    ['an error page', { status: 500, body: 'whole film' }, {}, /HTTP 500 \(1 URL\(s\), SEM FALLBACK/],
  ])('refuses %s and leaves no trace of it', async (_, answer, optimization, message) => {
    device.server.answer(URL, answer);

    await expect(download(optimized(optimization))).rejects.toThrow(message);

    expect(await filesOnDisk()).toEqual([]);
  });

  test('takes a film that a web server calls a text', async () => {
    const film = Buffer.from('000000186674797069736f6d', 'hex');
    device.server.answer(URL, serveFile(film, { type: 'text/plain; charset=utf-8' }));
    expect(await download(media)).toMatchObject({ isDownloaded: true, fileSize: 12 });
  });

  test('keeps a file that differs from the published digest', async () => {
    device.server.answer(URL, { body: 'film' });
    const done = await download({ ...media, deliverySha256: '0'.repeat(64) });
    expect(await contentOf(done)).toBe('film');
    expect(await verifyDownloadedMedia(done.localPath ?? '', '0'.repeat(64), device.files)).toBe('mismatch');
  });

  test('takes the second address when the first fails, and tells the log no signature', async () => {
    const log = vi.spyOn(AndroidLogger, 'writeLog');
    device.server.answer(URL, { status: 404 });
    device.server.answer('https://backup.example.com/clip', { body: 'film' });

    const done = await download({ ...media, urlFallback: 'https://backup.example.com/clip' });

    expect(done).toMatchObject({ isDownloaded: true, downloadSourceUrl: URL });
    const lines = JSON.stringify(log.mock.calls);
    expect(lines).toContain('FALLBACK USADO');
    expect(lines).not.toContain('token=');
  });

  test('leaves no beginning behind when the second address gives the whole', async () => {
    device.server.answer(URL, serveFile('a long film', { breakAfter: 4 }));
    device.server.answer('https://backup.example.com/clip', { body: 'a long film' });
    const film = { ...media, size: 11, urlFallback: 'https://backup.example.com/clip' };
    await rooms.storedList.save([await download(film)]);
    await rooms.unneeded.delete();
    expect(await filesOnDisk()).toHaveLength(1);
  });

  test('goes on after a broken connection where it stopped', async () => {
    const film = 'a long film that never comes in one piece';
    device.server.answer(URL, serveFile(film, { breakAfter: 10 }));

    let attempts = 1;
    while (attempts < 8 && (await code(media)) !== 'ok') {
      attempts += 1;
      // A returning connection ends the pause that three failures open.
      rooms.retryTracker.forgive();
    }

    expect(await contentOf(await download(media))).toBe(film);
    expect(await filesOnDisk()).toHaveLength(1);
  });

  test('ends with the session that it belongs to', async () => {
    device.server.hang(URL);
    const outcome = code(media);
    await vi.advanceTimersByTimeAsync(1);

    rooms.session.startNew();
    await rooms.transfers.ended();

    expect(await outcome).toBe('STALE_SESSION');
    expect(await filesOnDisk()).toEqual([]);
    expect(events).toEqual(['started 1']);
  });
});

describe('a new version under the same address', () => {
  test('replaces the file, which plays on until then', async () => {
    device.server.answer(URL, { body: 'version 1', headers: { ETag: '"1"' } });
    const first = await download(optimized({ versionTs: 1 }));
    const changed = { ...first, metadata: { optimization: { versionTs: 2 } } };
    device.server.answer(URL, { status: 503 });
    await expect(download(changed)).rejects.toThrow();
    expect(await contentOf(first)).toBe('version 1');

    device.server.answer(URL, { body: 'version 2' });
    const second = await download(changed);

    expect(second.localPath).toBe(first.localPath);
    expect(await contentOf(second)).toBe('version 2');
    expect((await download(second)).downloadVersion).toBe('2');
    expect(device.server.requests).toHaveLength(3);
  });

  test('is not taken for there when only the old version’s file is left of the item', async () => {
    device.server.answer(URL, { body: 'version 1' });
    await download(optimized({ versionTs: 1 }));
    device.server.answer(URL, { body: 'version 2' });
    expect(await contentOf(await download(optimized({ versionTs: 2 })))).toBe('version 2');
  });

  test('costs no transfer when the server knows the file as unchanged', async () => {
    device.server.answer(URL, ({ headers }) =>
      headers['if-none-match'] === '"1"' ? { status: 304 } : { body: 'film', headers: { ETag: '"1"' } },
    );
    const first = await download(media);
    const second = await download(first, { isForced: true });
    expect(second).toMatchObject({ isDownloaded: true, localPath: first.localPath, fileSize: 4 });

    // What is held is not what the list asks for, whatever the server says.
    const changed = { ...second, metadata: { optimization: { versionTs: 2, optimizedSize: 5 } } };
    const etag = '"1"';
    device.server.answer(URL, ({ headers }) =>
      headers['if-none-match'] ? { status: 304 } : { body: 'film2', headers: { ETag: etag } },
    );
    expect(await contentOf(await download(changed))).toBe('film2');

    // Nor can what is held be told from it by an MD5 alone.
    const md5 = createHash('md5').update('film3').digest('hex');
    device.server.answer(URL, ({ headers }) =>
      headers['if-none-match'] ? { status: 304 } : { body: 'film3', headers: { ETag: etag } },
    );
    const next = { ...changed, metadata: { optimization: { versionTs: 3, md5 } } };
    expect(await contentOf(await download(next))).toBe('film3');

    // A file that has vanished can't be confirmed.
    device.server.answer(URL, serveFile('film', { etag }));
    await device.files.delete(first.localPath ?? '');
    expect(await contentOf(await download(media))).toBe('film');
  });
});

describe('several at once', () => {
  test('share the transfer of one object, and start anew when it fails', async () => {
    device.server.answer(URL, { body: 'film' });
    const both = await Promise.all([download(media), download({ ...media, id: 'twin' })]);
    expect(both.map(({ id, isDownloaded }) => [id, isDownloaded])).toEqual([
      ['clip', true],
      ['twin', true],
    ]);
    expect(device.server.requests).toHaveLength(1);
  });

  test('leave the sixth for later', async () => {
    device.server.hang(/./);
    const started = Array.from({ length: 5 }, (_, id) =>
      code({ ...media, id: `${id}`, url: `https://a.tv/${id}` }),
    );
    await vi.advanceTimersByTimeAsync(1);

    expect(await download(media)).toMatchObject({ isDownloaded: false, downloadInProgress: false });
    expect(rooms.running.isRunning('4')).toBe(true);

    // Nothing comes, so all of them end by themselves.
    await vi.advanceTimersByTimeAsync(70_000);
    await expect(Promise.all(started)).resolves.toContainEqual(expect.stringContaining('timeout'));
    expect(rooms.running.count).toBe(0);
  });
});

describe('after failures', () => {
  test('an address that is gone is left alone until the server corrects it', async () => {
    device.server.answer(URL, { status: 404 });
    expect(await code(media)).toContain('HTTP 404');
    expect(await code(media)).toBe('PERMANENT_FAILURE_COOLDOWN');
    expect(events).toEqual(['started 1', 'failed HTTP_404 1']);

    device.server.answer('https://cdn.example.com/moved.mp4', { body: 'film' });
    expect(await code({ ...media, url: 'https://cdn.example.com/moved.mp4' })).toBe('ok');
    expect(await code(optimized({ versionTs: 2 }))).toContain('HTTP 404');

    await vi.advanceTimersByTimeAsync(14_400_001);
    expect(await code(media)).toContain('HTTP 404');
  });

  test('a refusal is tried again after pauses that grow: it may have been a portal’s', async () => {
    device.server.answer(URL, { status: 403 });
    const attempts: number[] = [];
    for (let minute = 0; minute <= 10; minute += 1) {
      if ((await code(media)).includes('HTTP 403')) attempts.push(minute);
      await vi.advanceTimersByTimeAsync(60_001);
    }
    expect(attempts).toEqual([0, 1, 3, 7]);
  });

  test('a bad line is tried again after a short pause, or when the server answers again', async () => {
    device.server.answer(URL, { body: 'film', breakAfter: 0 });
    for (let attempt = 1; attempt <= 3; attempt++)
      expect(await code(media)).toContain('Network request failed');
    expect(events.at(-1)).toBe('failed NETWORK_ERROR 3');
    expect(await code(media)).toBe('PERMANENT_FAILURE_COOLDOWN');

    await vi.advanceTimersByTimeAsync(60_001);
    expect(await code(media)).toContain('Network request failed');
    expect(await code(media)).toBe('PERMANENT_FAILURE_COOLDOWN');
    rooms.retryTracker.clearAll();
    device.server.answer(URL, { body: 'film' });
    expect(await code(media)).toBe('ok');
  });

  test('a whole file that isn’t the right one is left alone for long, also when the connection returns', async () => {
    device.server.answer(URL, { body: 'film' });
    const wrong = optimized({ optimizedSize: 5 });
    for (let minute = 0; minute < 24 * 60; minute += 1) {
      rooms.retryTracker.forgive();
      await code(wrong);
      await vi.advanceTimersByTimeAsync(60_001);
    }
    expect(device.server.requests.length).toBeLessThan(15);
    // The server has corrected its list.
    expect(await code(optimized({ optimizedSize: 4 }))).toBe('ok');
  });

  test('the server hears of three attempts, and not of each while its storage fails', async () => {
    device.server.answer(URL, { status: 503 });
    for (let attempt = 0; attempt < 20; attempt += 1) {
      await code(media);
      await vi.advanceTimersByTimeAsync(240_001);
    }
    expect(events).toEqual(['started 1', 'started 2', 'started 3', 'failed HTTP_5XX 3']);
    device.server.answer(URL, { body: 'film' });
    expect(await code(media)).toBe('ok');
    expect(events.at(-1)).toBe('completed 4');
  });

  test('a wrong digest is found again at the next attempt', async () => {
    device.server.answer(URL, serveFile('film'));
    const wrong = optimized({ md5: '0'.repeat(32) });
    for (let attempt = 0; attempt < 3; attempt += 1) {
      expect(await code(wrong)).toContain('MD5 checksum mismatch');
      await vi.advanceTimersByTimeAsync(3_600_000);
    }
  });

  test('a set clock neither lengthens nor shortens a pause', async () => {
    device.server.answer(URL, { status: 404 });
    await code(media);
    vi.setSystemTime(Date.now() + 365 * 86_400_000);
    expect(await code(media)).toBe('PERMANENT_FAILURE_COOLDOWN');
  });
});

test('an open socket proves a device wrong that says it has no network', async () => {
  rooms = makeRooms(device, { isConnected: true });
  device.server.answer(URL, { body: 'film' });
  device.network.change({ isConnected: false });
  expect(await code(media)).toBe('ok');
});

test('without a network, downloads or a signature nothing is asked for', async () => {
  device.network.change({ isConnected: false });
  expect(await code(media)).toBe('NETWORK_OFFLINE');
  rooms.session.downloadsEnabled = false;
  expect(await code(media)).toBe('DOWNLOAD_DISABLED');
  rooms.session.downloadsEnabled = true;
  expect(await code({ id: 'a', type: 'text' })).toBe('URL da mídia não definida');
  const unsigned = 'https://firebasestorage.googleapis.com/v0/b/shop/o/a.mp4?alt=media';
  expect(await code({ ...media, url: unsigned })).toBe('URL do Firebase Storage sem token/assinatura');
  expect(device.server.requests).toEqual([]);
});

describe('a full disk', () => {
  const directory = 'file:///data/documents/media_cache/';

  test('gives up what no list and no layout names', async () => {
    device.server.answer(/./, { body: 'film' });
    const kept = await download({ ...media, id: 'kept', url: 'https://a.tv/kept.mp4' });
    await rooms.storedList.save([kept]);
    device.files.put(`${directory}old.mp4`, new Uint8Array(1024));
    device.files.put(`${directory}shown.mp4`, 'on the screen');
    device.files.put(`${directory}logo.png`, 'of a layout');
    rooms.filesInUse.add(`${directory}shown.mp4`);
    await rooms.keptPictures.remember(`${directory}logo.png`);
    device.files.disk.capacity = device.files.disk.usedSpace + 100 * 1024 ** 2 - 1;

    expect(await code(media)).toBe('ok');

    const names = await filesOnDisk();
    expect(names).toHaveLength(4);
    expect(names).not.toContain('old.mp4');
  });

  test('keeps the former playlist unless the new one fits in its place', async () => {
    device.server.answer(/./, { body: 'film' });
    await rooms.storedList.save([media]);
    device.files.put(`${directory}former.mp4`, new Uint8Array(1024));
    device.files.disk.capacity = device.files.disk.usedSpace + 100 * 1024 ** 2 - 1;
    const long = { metadata: { optimization: { optimizedSize: 60 * 1024 ** 2 } } };
    expect(await code({ ...media, id: 'long', ...long })).toBe('STORAGE_FULL');
    expect(await filesOnDisk()).toEqual(['former.mp4']);

    // It doesn't wait behind the one that is too large.
    expect(await code(media)).toBe('ok');
    expect(await filesOnDisk()).not.toContain('former.mp4');
  });

  test('has room for the film that follows the only one, also soon after another change, but not for two', async () => {
    const film = new Uint8Array(60 * 1024 ** 2);
    device.server.answer(/./, { body: film });
    const medias = ['next', 'last'].map((id) => ({
      ...optimized({ optimizedSize: film.length }),
      id,
      url: `https://a.tv/${id}.mp4`,
    }));
    await rooms.storedList.save(medias);
    rooms.unneeded.hold(medias);
    for (const name of ['former.mp4', 'shown.mp4']) device.files.put(directory + name, film);
    rooms.filesInUse.add(`${directory}shown.mp4`);
    device.files.disk.capacity = device.files.disk.usedSpace + 55 * 1024 ** 2;
    expect(await Promise.all(medias.map(code))).toEqual(['ok', 'STORAGE_FULL']);
  });

  test('has room for a film in the place of another one that isn’t on the screen, with little to spare', async () => {
    const film = new Uint8Array(30 * 1024 ** 2);
    device.server.answer(/./, { body: film });
    const next = { ...optimized({ optimizedSize: film.length }), id: 'next', url: 'https://a.tv/next.mp4' };
    await rooms.storedList.save([next]);
    rooms.unneeded.hold([next]);
    device.files.put(`${directory}former.mp4`, film);
    device.files.disk.capacity = device.files.disk.usedSpace + 55 * 1024 ** 2;
    expect(await code(next)).toBe('ok');
  });

  test('has room for the pictures of a new screen, as long as enough is left for its records', async () => {
    device.server.answer(/./, { body: 'film' });
    const picture: Media = { ...media, type: 'image', size: 4 };
    device.files.disk.capacity = device.files.disk.usedSpace + 50 * 1024 ** 2 + 3;
    expect(await code(picture)).toBe('STORAGE_FULL');
    device.files.disk.capacity += 1;
    expect(await code({ ...picture, size: 0 })).toBe('STORAGE_FULL');
    expect(await code(picture)).toBe('ok');
  });

  test('has no room for what is larger, and is asked seldom for what has filled it', async () => {
    device.server.answer(URL, { body: 'film' });
    device.files.disk.capacity = device.files.disk.usedSpace + 500 * 1024 ** 2;
    expect(await code({ ...media, size: 451 * 1024 ** 2 })).toBe('STORAGE_FULL');
    expect(device.server.requests).toEqual([]);

    device.files.fail('move', { error: 'ENOSPC: no space left on device, write' });
    for (let minute = 0; minute < 24 * 60; minute += 1) {
      rooms.retryTracker.forgive();
      await code(media);
      await vi.advanceTimersByTimeAsync(60_001);
    }
    expect(device.server.requests.length).toBeLessThan(30);
  });

  test('gives up films that are switched off or have expired, and the beginnings of others', async () => {
    device.server.answer(/./, { body: 'film' });
    const items = [
      { id: 'off', isActive: false },
      { id: 'over', expiresAt: '2020-01-01T00:00:00Z' },
      { id: 'shown', isActive: true },
    ];
    const kept = await Promise.all(
      items.map((item) => download({ ...media, ...item, url: `https://a.tv/${item.id}.mp4` })),
    );
    await rooms.storedList.save(kept);
    device.files.put(`${directory}abc.1.partial`, new Uint8Array(1024));
    device.files.disk.capacity = device.files.disk.usedSpace + 100 * 1024 ** 2 - 1;
    const film = await download(media);
    const names = [film, kept[2]].map((each) => each?.localPath?.replace(directory, ''));
    expect((await filesOnDisk()).sort()).toEqual(names.sort());
  });

  test('isn’t full because of the first half of the film itself', async () => {
    const film = new Uint8Array(200);
    device.server.answer(URL, serveFile(film, { breakAfter: 150 }));
    device.files.disk.capacity = device.files.disk.usedSpace + 100 * 1024 ** 2 + 100;
    await code(media);
    await code(media);
    device.server.answer(URL, serveFile(film));
    expect(await code(media)).toBe('ok');
    expect(device.server.requests.at(-1)?.headers['range']).toBe('bytes=151-');
  });

  test('doesn’t stay full because the record of the layouts’ pictures is damaged', async () => {
    device.server.answer(URL, { body: 'film' });
    device.files.put(`${directory}old.mp4`, new Uint8Array(1024));
    device.storage.entries.set('media_cache_layout_images', 'damaged');
    device.files.disk.capacity = device.files.disk.usedSpace + 100 * 1024 ** 2 - 1;
    expect(await code(media)).toBe('ok');
  });

  test('deletes nothing while the playlist can’t be read, and tries again once there is room', async () => {
    device.server.answer(URL, { body: 'film' });
    device.files.put(`${directory}film.mp4`, 'of the playlist');
    device.storage.entries.set('media_cache_state', 'damaged');
    device.files.fillDisk();
    expect(await code(media)).toBe('STORAGE_FULL');
    expect(await filesOnDisk()).toEqual(['film.mp4']);

    device.files.disk.capacity *= 1e9;
    expect(await code(media)).toBe('ok');
  });
});
