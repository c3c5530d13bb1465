import { createHash } from 'node:crypto';

import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { createMemoryDevice } from '../../../src/platform/memory';
import type { Conditions } from '../conditions';
import { connectInProcess } from '../inProcess';
import { StandIn } from '../StandIn';
import { changed, numberedPlaylist, samplePlaylist, type PlaylistItem } from './playlists';

const NOW = Date.UTC(2026, 5, 1);
/**
 * Hides the global `URL` in this module, so other addresses are made by replacing text.
 */
const URL = 'https://media.quenvaris.com/media/horario.jpg';
const TO = 'file:///data/documents/horario.jpg';
const SIZE = Number(samplePlaylist().find(({ url }) => url === URL)?.['size']);
const NO_HEADERS: Readonly<Record<string, string>> = {};

let standIn: StandIn;
let device: ReturnType<typeof createMemoryDevice>;

beforeEach(() => {
  vi.useFakeTimers({ now: NOW });
  standIn = new StandIn();
  device = createMemoryDevice();
  connectInProcess(device, standIn);
});
afterEach(() => void vi.useRealTimers());

async function fetchFile({ url = URL, headers = {}, resume = false } = {}) {
  // Not awaited yet: a slow or stalled download moves only when the fake clock does. The `catch`
  // is attached at once, so a failure while time advances is already handled, and its message
  // takes the place of the status.
  const download = device.files
    .download({ url, to: TO, headers, resume })
    .catch(({ message }: Error) => ({ status: message, headers: NO_HEADERS }));
  await vi.advanceTimersByTimeAsync(60_000);
  const file = await device.files.info(TO);
  return { ...(await download), size: file.exists ? file.size : 0 };
}

// A `short` file ends as a success with half its bytes, although `content-length` tells the full
// size. A `cut` one fails and, without `resume`, leaves nothing behind.
it.each<[Conditions['mediaTrouble'], number | string, number]>([
  ['none', 200, SIZE],
  ['redirect', 200, SIZE],
  ['slow', 200, SIZE],
  ['short', 200, SIZE / 2],
  ['404', 404, 0],
  ['cut', 'Network request failed', 0],
  ['stall', 'Request aborted: timeout', 0],
])('a media file in trouble "%s" ends as %s', async (mediaTrouble, status, size) => {
  standIn.conditions.mediaTrouble = mediaTrouble;
  const result = await fetchFile();
  expect(result).toMatchObject({ status, size });
  if (status === 200) expect(result.headers).toMatchObject({ 'content-length': String(SIZE) });
});

it('the trouble can be that of one file', async () => {
  Object.assign(standIn.conditions, { mediaTrouble: 'portal', troubledFile: 'horario.jpg' });
  expect((await fetchFile()).headers).toMatchObject({ 'content-type': 'text/html; charset=utf-8' });
  const other = await fetchFile({ url: URL.replace('horario', 'paes-da-manha') });
  expect(other.headers).toMatchObject({ 'content-type': 'image/jpeg' });
});

it('a cut file is completed by its rest', async () => {
  // The trouble stays set for all three downloads. The first leaves half, the second asks for the
  // rest and gets 206, and the third has nothing left to ask for, hence 416.
  standIn.conditions.mediaTrouble = 'cut';
  expect(await fetchFile({ resume: true })).toMatchObject({ size: SIZE / 2 });
  expect(await fetchFile({ resume: true })).toMatchObject({ status: 206, size: SIZE });
  expect(await fetchFile({ resume: true })).toMatchObject({ status: 416, size: SIZE });
});

it('a known file is not sent again, until it has a new version', async () => {
  const { headers } = await fetchFile();
  const etag = { 'If-None-Match': String(headers['etag']) };
  const date = { 'If-Modified-Since': String(headers['last-modified']) };
  expect(await fetchFile({ headers: etag })).toMatchObject({ status: 304 });
  expect(await fetchFile({ headers: date })).toMatchObject({ status: 304 });

  // `amostra-5` is the third of three images, so its version 1 has the bytes of image (2 + 1) % 3
  // = 0, `paes-da-manha.jpg`. Its address differs from the old one only by the version.
  const replaced = changed(samplePlaylist(), 'amostra-5', 'replace', NOW)?.at(-1);
  expect(replaced).toMatchObject({ metadata: { optimization: { versionTs: NOW } } });
  const url = replaced?.url ?? '';
  expect(await fetchFile({ url, headers: { ...etag, ...date } })).toMatchObject({ status: 200 });
  // The date alone must be enough, as version 1 is dated later than version 0.
  expect(await fetchFile({ url, headers: date })).toMatchObject({ status: 200 });
  expect(await device.files.sha256(TO)).toBe(replaced?.['deliverySha256']);
});

it('every item of a long playlist has a file of its own', async () => {
  const playlist = numberedPlaylist(1000);
  // Hues repeat after 360 numbers; the number written in each picture is what keeps the hashes
  // apart.
  expect(new Set(playlist.map((item) => item['deliverySha256'])).size).toBe(1000);
  const last = playlist.at(-1) as PlaylistItem;
  await fetchFile(last);
  expect(
    createHash('sha256')
      .update(await device.files.readText(TO))
      .digest('hex'),
  ).toBe(last['deliverySha256']);
});

it('the owner changes one item, and the order stays without a gap', () => {
  const titles = (id: string, change: 'first' | 'remove') =>
    changed(numberedPlaylist(3), id, change, NOW)?.map(({ id, order }) => `${order} ${id}`);
  expect(titles('numero-3', 'first')).toEqual(['0 numero-3', '1 numero-1', '2 numero-2']);
  expect(titles('numero-1', 'remove')).toEqual(['0 numero-2', '1 numero-3']);
  // `changed` gives null for an unknown item, which `?.` turns into undefined.
  expect(titles('numero-4', 'remove')).toBeUndefined();
  // The start lies 120,000 ms after `NOW`, that is two minutes past midnight.
  expect(changed(numberedPlaylist(1), 'numero-1', 'schedule', NOW)).toMatchObject([
    { scheduleStart: '2026-06-01T00:02:00.000Z' },
  ]);
});
