import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { numberedPlaylist } from '../../../simulator/service/media/playlists';
import { Television } from '../../stores/tv/testing/Television';

const SECOND = 1000;
const MINUTE = 60 * SECOND;

let tv: Television;

beforeEach(async () => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5, 12) });
  tv = new Television();
  await tv.start();
  await tv.pair();
});

afterEach(() => {
  vi.useRealTimers();
});

test.each([
  ['the last one on the screen', 'numero-1.svg'],
  ['the one after it', 'numero-2.svg'],
])('a picture that ends the process is passed over after a few tries: %s', async (_, deadly) => {
  const medias = numberedPlaylist(3).map((item, index) => ({
    ...item,
    displayDuration: index === 0 ? 10 : 1800,
  }));
  tv.server.sendPlaylist(tv.state.tvId, { medias });
  await tv.pass(5 * SECOND);
  const { localPath = '' } = tv.state._rawMedias.find(({ url }) => url?.endsWith(deadly)) ?? {};
  tv.deadlyPicture = localPath;
  await tv.restart();
  await tv.pass(20 * MINUTE);
  expect(tv.deaths).toBeGreaterThan(0);
  expect(tv.deaths).toBeLessThan(8);
  expect(tv.shown).toHaveLength(1);
});

test('a screen without an account begins at its menu when its own picture ends the process', async () => {
  tv.device.storage.entries.clear();
  tv.device.storage.entries.set('@quenvaris:app_mode', 'local');
  const picture = 'file:///data/documents/local_media/a.jpg';
  tv.device.files.put(picture, 'x');
  await tv.restart();
  expect(tv.shown).toEqual([picture]);
  tv.deadlyPicture = picture;
  await tv.restart();
  await tv.pass(4 * MINUTE);
  expect(tv.deaths).toBeLessThan(5);
  expect(tv.text).toContain('Modo local');
});
