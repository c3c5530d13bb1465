import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { numberedPlaylist } from '../../../simulator/service/media/playlists';
import { Television } from '../../stores/tv/testing/Television';

const SECOND = 1000;
const MINUTE = 60 * SECOND;

let tv: Television;

beforeEach(async () => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5, 12) });
  // The test's browser has no size of its own.
  Object.defineProperties(document.documentElement, {
    clientWidth: { value: 1920, configurable: true },
    clientHeight: { value: 1080, configurable: true },
  });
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

test('the others play on while one of a short round ends the process whenever its turn comes', async () => {
  tv.server.sendPlaylist(tv.state.tvId, {
    medias: numberedPlaylist(3).map((item) => ({ ...item, displayDuration: 10 })),
  });
  await tv.pass(5 * SECOND);
  tv.loseNetwork();
  tv.deadlyPicture = tv.state._rawMedias.find(({ url }) => url?.endsWith('numero-2.svg'))?.localPath ?? '';
  for (let time = 0; time < 8 * MINUTE; time += 5 * SECOND) await tv.pass(5 * SECOND);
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

const showPage = async () => {
  tv.server.shop.choosePage('promotion');
  tv.server.send(tv.state.tvId, { type: 'config_mode_changed', data: { newMode: 'editor' } });
  await tv.pass(10 * SECOND);
};

test('a page goes without its pictures for a while when one of them ends the process', async () => {
  await showPage();
  tv.deadlyPicture = tv.shown[0] ?? '';
  await tv.restart();
  await tv.pass(9 * MINUTE);
  expect(tv.deaths).toBeLessThan(5);
  expect(tv.text).toContain('Ofertas da semana');
  // It may have been the power.
  tv.deadlyPicture = null;
  await tv.pass(7 * MINUTE);
  expect(tv.shown).toHaveLength(3);
});

test('when the power has flickered, the pictures of a page come after minutes, one by one', async () => {
  await showPage();
  for (let flicker = 0; flicker < 3; flicker += 1) await tv.restart();
  expect(tv.shown).toEqual([]);
  await tv.pass(3 * MINUTE - 10 * SECOND);
  expect(tv.shown).toHaveLength(1);
  await tv.pass(10 * SECOND);
  expect(tv.shown).toHaveLength(3);
});

test('restarts that the player has prepared are no short lives', async () => {
  await showPage();
  await tv.restart();
  for (let update = 0; update < 3; update += 1) {
    const { restartPrepared } = await import('./PreparedRestart');
    const request = { reason: 'update', source: 'test', insists: true, onTimeout: () => undefined };
    void restartPrepared(request).catch(() => undefined);
    await tv.pass(20 * SECOND);
  }
  expect(tv.reloads).toBe(3);
  expect(tv.shown).toHaveLength(3);
});

test('so does an account without a playlist for now, when a phone has sent the picture', async () => {
  tv.deadlyPicture = 'file:///data/documents/local_media/a.jpg';
  tv.device.files.put(tv.deadlyPicture, 'x');
  const ended = numberedPlaylist(1).map((item) => ({ ...item, scheduleEnd: '2026-01-01T00:00:00Z' }));
  tv.server.sendPlaylist(tv.state.tvId, { medias: ended });
  await tv.pass(20 * MINUTE);
  expect(tv.deaths).toBeGreaterThan(0);
  expect(tv.deaths).toBeLessThan(15);
});
