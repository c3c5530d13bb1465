import { beforeEach, expect, test, vi } from 'vitest';

import { createMemoryDevice, type MemoryDevice } from '../../platform/memory';
import { serveFile } from '../../platform/memory/serveFile';
import type { Media } from '../media/Media';
import { makeRooms } from './rooms';

beforeEach(() => void vi.useFakeTimers());

/** The same disorder on every run. */
function makeRandom(seed: number) {
  let state = seed;
  return (below: number) => {
    state = (Math.imul(state, 1_103_515_245) + 12_345) & 0x7fffffff;
    return (state >> 8) % below;
  };
}

const filmOf = (id: string, version: number) => `${id} ${version} `.repeat(20 + version);

async function filesOf(device: MemoryDevice): Promise<Map<string, string>> {
  const { directory } = makeRooms(device);
  const names = (await directory.names()).filter((name) => !/\.(tmp|partial)$/.test(name));
  const files = names.map(
    async (name) => [name, await device.files.readText(directory.path + name)] as const,
  );
  return new Map(await Promise.all(files));
}

/** One evening of a screen: the server has a new version of everything, and the line is bad. */
async function play(device: MemoryDevice, version: number, breakAfter: () => number | undefined) {
  const rooms = makeRooms(device);
  device.server.answer(/./, (request) => {
    const film = filmOf(request.url.at(-5) ?? '', version);
    return serveFile(film, { etag: `"${version}"`, breakAfter: breakAfter() })(request);
  });
  const stored = (await rooms.storedList.read()) ?? [];
  for (const id of 'abcd') {
    const known = stored.find((media) => media.id === id);
    const media: Media = {
      ...known,
      id,
      type: 'video',
      url: `https://cdn.example.com/${id}.mp4`,
      metadata: { optimization: { versionTs: version } },
    };
    for (let attempt = 0; attempt < 3; attempt++) {
      const done = await rooms.downloader.downloadMedia(media).catch(() => null);
      if (!done) continue;
      await rooms.storedList.change((medias) => [...medias.filter((each) => each.id !== id), done]);
      break;
    }
  }
}

test('a hundred power cuts on a bad line leave whole files only, and lose none', async () => {
  const random = makeRandom(20_240_101);
  let device = createMemoryDevice();
  let before = new Map<string, string>();
  for (let version = 1; version <= 100; version++) {
    const breakAfter = () => (random(3) === 0 ? random(200) : undefined);
    device = await device.losePower(random(40), () => play(device, version, breakAfter), { halve: true });

    const files = await filesOf(device);
    for (const [name, content] of files) {
      const [id = '', held] = content.split(' ');
      expect(content, name).toBe(filmOf(id, Number(held)));
    }
    expect([...files.keys()]).toEqual(expect.arrayContaining([...before.keys()]));
    before = files;
  }
  expect(before.size).toBe(4);

  await play(device, 101, () => undefined);
  const newest = [...'abcd'].map((id) => filmOf(id, 101));
  expect([...(await filesOf(device)).values()].sort()).toEqual(newest);
});
