import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { sleep } from '../src/lib/sleep';
import { fileOf, shortPlaylist } from './playlists';
import { Television } from './Television';

let tv: Television;

beforeEach(async () => {
  tv = await Television.start();
});

afterEach(() => tv.stop());

test('the power goes during a download, and the network with it: what has arrived plays, and the rest follows by itself', async () => {
  const playlist = shortPlaylist(1, [1, 2, 3]);
  const files = playlist.map(({ url }) => fileOf(url));
  const [bread, film, fruit] = files;
  Object.assign(tv.service.conditions, { mediaTrouble: 'stall', troubledFile: film });
  const screen = tv.service.pair(await tv.pairingCode());
  if (!screen) throw new Error('No screen shows this code.');
  screen.playlist = playlist;
  const hasArrived = (count: number) => () =>
    tv.service.reports.of('media_download_completed').count >= count;
  await vi.waitUntil(hasArrived(2), { timeout: 20_000 });

  await tv.losePower(async () => {
    tv.service.conditions.reachability = 'refuse';
    tv.service.drop();
  });
  const recording = await tv.record();
  await tv.plays();
  await sleep(4000);
  tv.service.recover();
  await vi.waitUntil(() => tv.film((video) => video.currentTime > 1).catch(() => false), { timeout: 40_000 });

  const scenes = (await recording.stop(files)).map(({ file }) => file);
  const shown = scenes.slice(scenes.findIndex((file) => file !== null));
  expect(shown).not.toContain(null);
  expect(shown.slice(0, 4).sort()).toEqual([fruit, fruit, bread, bread].sort());
  expect(shown.at(-1)).toBe(film);
  expect(tv.service.connections(screen.tvId)).toHaveLength(1);
});
