import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { createMemoryDevice } from '../../../platform/memory';
import type { ServerAnswer } from '../../../platform/memory/MemoryServer';
import { serveFile } from '../../../platform/memory/serveFile';
import type { RadioAudioEntry } from '../programme';
import { RadioDownloader } from './RadioDownloader';
import { backoffDelay } from './radioDownloadIntegrity';

const DIRECTORY = 'file:///data/documents/radio-audios/';
const SONG = Buffer.alloc(10_000, 'song\0');
const OTHER_SONG = Buffer.alloc(10_000, 'other\0');
const PAGE = '<!doctype html><html>'.padEnd(5000, ' ');

beforeEach(() => {
  vi.useFakeTimers();
  for (const level of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation(() => undefined);
  }
});
afterEach(() => void vi.useRealTimers());

const audio = { id: 'a', url: null, checksum: 'one', sizeBytes: SONG.length };

function start(device = createMemoryDevice()) {
  const downloader = new RadioDownloader(device.files, { token: 'token' });
  const read = (name: string) => device.files.disk.find(DIRECTORY + name)?.bytes;
  const fetch = async (wanted: Partial<RadioAudioEntry> = {}, version?: string) => {
    const result = downloader
      .download({ ...audio, ...wanted }, version === undefined ? {} : { version })
      .catch(({ message }: Error) => message);
    await vi.advanceTimersByTimeAsync(60_000);
    return result;
  };
  const ranges = () => device.server.requests.map(({ headers }) => headers['range']);
  return { device, downloader, fetch, read, ranges };
}

test('a song comes from the server by the token of the moment, or else from its own address', async () => {
  const { device, fetch, read } = start();
  device.server.answer(/\/api\/radio\/audios\/a\/file$/, serveFile(SONG));
  expect(await fetch()).toEqual({ path: `${DIRECTORY}a.mp3` });
  expect(read('a.mp3')).toEqual(SONG);
  expect(device.server.requests[0]?.headers).toMatchObject({ authorization: 'Bearer token' });

  const stranger = new RadioDownloader(device.files, { token: null });
  device.server.answer('https://files.test/b', serveFile(SONG));
  await stranger.download({ ...audio, id: 'b', url: 'https://files.test/b' });
  expect(device.server.requests.at(-1)?.headers).not.toHaveProperty('authorization');
  await expect(stranger.download(audio)).rejects.toThrow('radio audio sem URL');
});

test.each<[string, ServerAnswer, string]>([
  ['a login page', { body: PAGE, headers: { 'Content-Type': 'text/html' } }, 'Not a media file'],
  ['a page without a name', { body: PAGE }, 'Not a media file'],
  ['1023 bytes', { body: SONG.subarray(0, 1023) }, 'download truncado (1023/10000 bytes)'],
  ['9799 of 10000 bytes', { body: SONG.subarray(0, 9799) }, 'download truncado (9799/10000 bytes)'],
  ['a refusal', { status: 503 }, 'download status 503 (host='],
])('%s in place of a song is refused, and the former one stays', async (_, answer, message) => {
  const { device, fetch, read } = start();
  device.files.put(`${DIRECTORY}a.mp3`, 'former');
  device.server.answer(/audios/, answer);
  expect(await fetch()).toContain(message);
  expect(read('a.mp3')).toEqual(Buffer.from('former'));
  device.server.answer(/audios/, serveFile(SONG.subarray(0, 9800)));
  await fetch();
  expect(read('a.mp3')).toHaveLength(9800);
});

test('on a weak line a song comes piece by piece, also over a restart', async () => {
  const first = start();
  first.device.server.answer(/audios/, serveFile(SONG, { breakAfter: 3000, connections: 5 }));
  expect(await first.fetch()).toBe('Network request failed');
  const next = start(first.device.restart());
  next.device.server.answer(/audios/, serveFile(SONG));
  await next.fetch();
  expect(next.read('a.mp3')).toEqual(SONG);
  expect(next.ranges()).toEqual(['bytes=0-0', 'bytes=6001-']);
  expect(next.device.files.disk.list(DIRECTORY)).toEqual(['a.mp3']);
});

test.each([
  ['with another checksum', { checksum: 'two' }, '2'],
  ['without a checksum, in another version', { checksum: '' }, '2'],
])('the beginning of one sound is never completed by another one %s', async (_, wanted, version) => {
  const { device, downloader, fetch, read } = start();
  device.server.answer(/audios/, serveFile(SONG, { breakAfter: 3000, connections: 5 }));
  await fetch({ checksum: wanted.checksum && 'one' }, '1');
  device.server.answer(/audios/, serveFile(OTHER_SONG));
  await fetch(wanted, version);
  expect(read('a.mp3')).toEqual(OTHER_SONG);
  await downloader.pruneOrphans(['a']);
  expect(device.files.disk.list(DIRECTORY)).toEqual(['a.mp3']);
});

test('a file that isn’t whole after a power cut is lost; a disk that doesn’t answer says nothing', async () => {
  const { device, downloader } = start();
  const isLost = (bytes: Buffer) => {
    device.files.put(`${DIRECTORY}a.mp3`, bytes);
    return downloader.hasLost(audio);
  };
  expect([await isLost(SONG), await isLost(SONG.subarray(0, 5000))]).toEqual([false, true]);
  device.files.fail('info');
  expect(await downloader.hasLost(audio)).toBe(false);
});

test('what nobody wants goes, and foreign files stay', async () => {
  const { device, downloader } = start();
  for (const name of ['a.mp3', 'b.mp3', 'b.part', 'c~sum.part', 'notes.txt']) {
    device.files.put(DIRECTORY + name, name);
  }
  expect(await downloader.pruneOrphans(['a'])).toEqual(['b', 'c']);
  expect(device.files.disk.list(DIRECTORY)).toEqual(['a.mp3', 'notes.txt']);
});

test('the pause after a failure doubles, and screens don’t keep step', () => {
  expect([0, 0.999].map((random) => backoffDelay(1, 500, () => random))).toEqual([250, 500]);
  expect([0, 0.999].map((random) => backoffDelay(2, 500, () => random))).toEqual([500, 1000]);
});
