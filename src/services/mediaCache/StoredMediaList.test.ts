/*
 * Runs the stored playlist against a device in memory and checks what survives restarts, failed
 * writes, unreadable text and the loss of the key-value store. Most cases save through one list
 * and read through a second one made after a restart, since the first would answer from what it
 * remembers. Others put text straight into the storage entries, or make a single storage or file
 * operation fail, to reach the paths that a plain save never takes.
 */
import { beforeEach, expect, test, vi } from 'vitest';

import { createMemoryDevice, type MemoryDevice } from '../../platform/memory';
import { isFileOutdated } from '../media/downloadState';
import type { Media } from '../media/Media';
import { computeSignature } from '../media/signatures';
import { StoredMediaList } from './StoredMediaList';

const KEY = 'media_cache_state';
const item = (id: string, fields: Partial<Media> = {}): Media => ({
  id,
  type: 'image',
  title: id,
  ...fields,
});
const onDisk = {
  isDownloaded: true,
  localPath: 'file:///data/documents/media_cache/a.jpg',
  downloadVersion: '1',
};

let device: MemoryDevice;
let list: StoredMediaList;

beforeEach(() => {
  device = createMemoryDevice();
  list = listOf(device);
});

const listOf = ({ storage, files }: MemoryDevice) => new StoredMediaList(storage, files);
/**
 * A new list remembers nothing, so its first read has to go to the storage.
 */
const afterRestart = () => listOf(device.restart());

test('reads back every field, and says when all files are there', async () => {
  const medias = [item('a', { ...onDisk, scheduleDays: [1], scheduleEnd: null })];
  await list.save(medias);
  expect(await afterRestart().read()).toEqual(medias);
  expect(JSON.parse(device.storage.entries.get('media_cache_all_downloaded') ?? '')).toMatchObject({
    all: true,
    signature: computeSignature(medias),
  });

  // The new item has no file, so the list is no longer complete and the flag has to go with the
  // same change.
  await list.change((stored) => [...stored, item('b')]);
  expect(await afterRestart().read()).toHaveLength(2);
  expect(device.storage.entries.has('media_cache_all_downloaded')).toBe(false);
});

test('a file whose version the logic before didn’t store is of the version that the list spoke of', async () => {
  const { downloadVersion: _, ...file } = onDisk;
  const url = 'https://x/a.jpg';
  const former = item('a', {
    ...file,
    url,
    downloadSourceUrl: url,
    metadata: { optimization: { versionTs: 7 } },
  });
  const text = JSON.stringify({ mediaList: [former], lastUpdated: '2025-01-01T00:00:00Z', version: 1 });
  device.storage.entries.set(KEY, text);
  // Loading fills the absent downloadVersion from the item's own metadata, here 7. The file
  // therefore counts as current until the list speaks of version 8.
  const [stored = former] = (await list.read()) ?? [];
  expect(isFileOutdated(stored)).toBe(false);
  expect(isFileOutdated({ ...stored, metadata: { optimization: { versionTs: 8 } } })).toBe(true);
});

test('one odd item of the server’s costs nothing', async () => {
  // The number 7 becomes the text '7', the null url is left out and the type falls back to image.
  // The item without an id is dropped, as nothing could refer to it.
  const odd = JSON.parse(
    '[{"id":7,"url":null},{"title":"without id"},{"id":"b","type":"image","title":"b"}]',
  ) as Media[];
  await list.save(odd);
  expect(await afterRestart().read()).toEqual([{ id: '7', type: 'image', title: '' }, item('b')]);
});

test.each([
  ['no JSON', '{"mediaList":[{"id"'],
  ['an invalid item', '{"mediaList":[{"id":"a","type":"image","title":"a","url":null}],"version":1}'],
])('a stored list with %s is not taken for an empty one', async (_, text) => {
  device.storage.entries.set(KEY, text);
  expect(await list.read()).toBeNull();
  // The change would empty the list, but it is never called when loading gives null. A plain save
  // doesn't load first, so it may replace the unreadable text.
  await list.change(() => []);
  expect(device.storage.entries.get(KEY)).toBe(text);

  await list.save([item('a')]);
  expect(await list.read()).toEqual([item('a')]);
});

test('a list is read once, and written when it has changed or when the last write has failed', async () => {
  await list.save([item('a')]);
  const restarted = device.restart();
  const read = vi.spyOn(restarted.storage, 'get');
  const write = vi.spyOn(restarted.storage, 'set');
  list = listOf(restarted);
  await list.read();
  // Saving compares only the part of the text before lastUpdated, so a later time alone causes no
  // write.
  await list.save([item('a')]);
  await list.read();
  expect(write).not.toHaveBeenCalled();
  expect(read).toHaveBeenCalledOnce();

  // A failed write must leave nothing remembered. Otherwise the second save would take the list
  // for stored and skip it.
  restarted.storage.fail('set', { times: 1 });
  await list.save([item('b')]);
  await list.save([item('b')]);
  expect(await list.read()).toEqual([item('b')]);
});

test('a list longer than a television reads at once comes back whole, and goes whole', async () => {
  // Each description takes 500 × 6 = 3,000 bytes in UTF-8, so the list exceeds 3,000,000 bytes and
  // can't fit in one entry below the limit of 2,000,000.
  const long = Array.from({ length: 1_000 }, (_, index) =>
    item(`${index}`, { description: '🎬é'.repeat(500) }),
  );
  await list.save(long);
  expect(await afterRestart().read()).toEqual(long);
  expect(
    Math.max(...[...device.storage.entries.values()].map((text) => Buffer.byteLength(text))),
  ).toBeLessThan(2e6);

  await list.clear();
  expect([...device.storage.entries.keys()]).toEqual([]);
  expect(await list.read()).toEqual([]);
});

test('a list outlives the key-value store, and not its owner', async () => {
  const medias = [item('a', { url: 'https://x/a.jpg' }), item('b', { url: 'https://x/b.jpg' })];
  await list.save(medias);
  // All files are there now, yet the list recovered from the copy must say that none is: only the
  // disk knows what is left.
  await list.save(medias.map((each) => ({ ...each, ...onDisk })));
  device.storage.entries.clear();
  list = afterRestart();
  expect(await list.read()).toMatchObject([{ id: 'a', isDownloaded: false }, { id: 'b' }]);
  await list.change(([first]) => (first ? [first] : []));
  expect(await list.read()).toHaveLength(1);

  list = listOf(device);
  await list.read();
  // While the copy can't be deleted, clearing stores an empty list. With no list stored at all,
  // the next read would bring the old playlist back from the copy.
  device.files.fail('delete', { times: 1 });
  await list.clear();
  expect(await afterRestart().read()).toEqual([]);
  await list.clear();
  device.storage.entries.clear();
  expect(await afterRestart().read()).toEqual([]);
});
