import { beforeEach, expect, test, vi } from 'vitest';

import { createMemoryDevice, type MemoryDevice } from '../../../platform/memory';
import { serveFile } from '../../../platform/memory/serveFile';
import { type TransferRequest, Transfers } from './Transfers';

const URL = 'https://radio.example.com/songs/7/file';
const ROUTE = /songs/;
const SONGS = 'file:///data/documents/songs/';
const OLD = 'old old old old old';
const NEW = 'new new new new new';

let device: MemoryDevice;
let transfers: Transfers;

beforeEach(async () => {
  device = createMemoryDevice();
  transfers = new Transfers(device.files);
  await device.files.makeDirectory(SONGS);
});

const fetchSong = (changes: Partial<TransferRequest> = {}) =>
  transfers
    .fetch({
      url: URL,
      target: `${SONGS}7.mp3`,
      version: 'a',
      signal: new AbortController().signal,
      check: async () => undefined,
      ...changes,
    })
    .catch((error: Error) => error.message);
const song = () => device.files.readText(`${SONGS}7.mp3`);
const bytesAskedFor = () => device.server.requests.map(({ headers }) => headers['range']);

/** The line breaks twice, and then for good: the first attempt leaves nothing behind, the second five bytes. */
async function begin(content: string, etag?: string, changes?: Partial<TransferRequest>) {
  device.server.answer(ROUTE, serveFile(content, { ...(etag && { etag }), breakAfter: 4, connections: 3 }));
  await fetchSong(changes);
  await fetchSong(changes);
  device.server.requests.length = 0;
}

test('the rest is only fetched of the object that has begun to come', async () => {
  await begin(OLD, '"old"');
  device.server.answer(ROUTE, serveFile(OLD, { etag: '"old"' }));
  await fetchSong({ url: `${URL}?token=anew` });
  expect(await song()).toBe(OLD);
  expect(bytesAskedFor()).toEqual(['bytes=0-0', 'bytes=5-']);

  await begin(OLD, '"old"');
  device.server.answer(ROUTE, serveFile(NEW, { etag: '"new"' }));
  await fetchSong();
  expect(await song()).toBe(NEW);
});

test('an object that changes between two pieces, and breaks off again, is never mixed', async () => {
  await begin(OLD, '"old"');
  const old = serveFile(OLD, { etag: '"old"' });
  // One of the server's machines has the new object already.
  device.server.answer(ROUTE, (request) =>
    request.headers['range'] === 'bytes=0-0'
      ? old(request)
      : serveFile(NEW, { etag: '"new"', breakAfter: 3 })(request),
  );
  expect(await fetchSong()).toBe('Network request failed');
  device.server.answer(ROUTE, old);
  await fetchSong();
  expect(await song()).toBe(OLD);
});

test('an object comes in one go, however often the line breaks, for as long as each piece is worth its trouble', async () => {
  const film = 'a long film '.repeat(20_000);
  await begin(film, '"film"');
  device.server.answer(ROUTE, serveFile(film, { etag: '"film"', breakAfter: 70_000 }));
  const onPiece = vi.fn();
  expect(await fetchSong({ onPiece })).toMatchObject({ size: film.length });
  expect(onPiece).toHaveBeenCalledTimes(3);
  expect(await song()).toBe(film);

  // Whoever closes each connection after a few bytes isn't asked for the next few at once. They stay, though.
  await begin(film, '"film"');
  device.server.answer(ROUTE, serveFile(film, { etag: '"film"', breakAfter: 1000 }));
  expect([await fetchSong(), await fetchSong()]).toEqual(Array(2).fill('Network request failed'));
  expect(bytesAskedFor()).toEqual(['bytes=0-0', 'bytes=5-', 'bytes=0-0', 'bytes=1005-']);
});

test('a portal’s page costs nothing of what has come', async () => {
  await begin(OLD, '"old"');
  const refusePages = async ({ contentType }: { contentType: string | undefined }) => {
    if (contentType === 'text/html') throw new Error('page');
  };
  device.server.answer(ROUTE, { body: '<html>', headers: { 'Content-Type': 'text/html' } });
  expect(await fetchSong({ check: refusePages })).toBe('page');
  device.server.answer(ROUTE, { status: 403 });
  expect(await fetchSong()).toMatchObject({ status: 403, size: null });

  device.server.answer(ROUTE, serveFile(OLD, { etag: '"old"' }));
  await fetchSong({ check: refusePages });
  expect(bytesAskedFor().at(-1)).toBe('bytes=5-');
  expect(await song()).toBe(OLD);
  expect(await device.files.list(SONGS)).toEqual(['7.mp3']);
});

test('a part with a place of its own outlives a restart, and goes when the whole is refused', async () => {
  const part = `${SONGS}7.a.part`;
  const check = async () => {
    if ((await device.files.readText(part)) !== OLD) throw new Error('wrong checksum');
  };
  const restart = () => {
    device = device.restart();
    transfers = new Transfers(device.files);
  };
  await begin(OLD, '"old"', { part });
  restart();
  device.server.answer(ROUTE, serveFile(OLD, { etag: '"old"' }));
  await fetchSong({ part, check });
  expect(bytesAskedFor()).toEqual(['bytes=0-0', 'bytes=5-']);
  expect(await song()).toBe(OLD);

  // A restart in the middle of the first attempt: the next one is worth every byte.
  device.server.reset();
  device.server.hang(ROUTE);
  void fetchSong({ part });
  await new Promise((resolve) => setTimeout(resolve, 10));
  restart();
  device.server.answer(ROUTE, serveFile(OLD, { etag: '"old"' }));
  await fetchSong({ part, check });
  expect(bytesAskedFor()).toEqual(['bytes=0-0', 'bytes=1-']);

  device.server.reset();
  await begin(OLD, '"old"', { part });
  restart();
  device.server.answer(ROUTE, serveFile(NEW, { etag: '"new"' }));
  expect(await fetchSong({ part, check })).toBe('wrong checksum');
  expect(await song()).toBe(OLD);
  expect(await device.files.list(SONGS)).toEqual(['7.mp3']);
});
