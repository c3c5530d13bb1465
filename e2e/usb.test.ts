import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { sleep } from '../src/lib/sleep';
import { fileOf, shortPlaylist } from './playlists';
import { Television } from './Television';

let tv: Television;

const order = (fields: object) =>
  fetch(new URL('dashboard/usb/orders', tv.simulator.address), {
    method: 'POST',
    body: JSON.stringify(fields),
  });

const reaches = (label: string, key: string) =>
  vi.waitUntil(async () => (await tv.press(key)) === label, { timeout: 10_000, interval: 300 });

const OPEN = ['ArrowRight', 'ArrowUp', 'ArrowRight', 'ArrowDown', 'ArrowLeft', 'ArrowDown'];

const openDialog = async () => {
  for (const key of OPEN) await tv.press(key);
  await tv.shows('Mídia Local (USB)');
};

beforeEach(async () => {
  tv = await Television.start();
});

afterEach(() => tv.stop());

test('with the keys alone somebody plays two files of a stick, until it is pulled', async () => {
  await order({ order: 'plug', stick: 'OFERTAS', place: 'usual' });
  const code = await tv.pairingCode();
  await openDialog();
  await reaches('Selecionar Água de coco.jpg', 'ArrowRight');
  await tv.press('Enter');
  await reaches('Selecionar Café fresco.mp4', 'ArrowRight');
  await tv.press('Enter');
  await reaches('Limpar', 'ArrowDown');
  await reaches('▶ Iniciar Playlist', 'ArrowRight');
  await tv.press('Enter');
  await tv.plays();
  await tv.shows('1/2');

  await order({ order: 'pull', stick: 'OFERTAS' });
  await tv.shows('USB Desconectado');
  await tv.press('Enter');
  expect(await tv.pairingCode()).toBe(code);
});

test.each([
  ['SEM CODEC', 'Selecionar um.mp4', null],
  ['OFERTAS', 'Selecionar Café fresco.mp4', 'cafe-fresco.mp4'],
])('the film of the shop stays until that of the stick %s can be seen', async (stick, label, next) => {
  const playlist = shortPlaylist(2, [4]);
  const film = fileOf(playlist[0]?.url ?? '');
  const screen = tv.service.pair(await tv.pairingCode());
  if (screen) screen.playlist = playlist;
  await vi.waitUntil(() => tv.film((video) => video.currentTime > 1).catch(() => false), { timeout: 30_000 });
  await order({ order: 'plug', stick, place: 'usual' });
  await openDialog();
  await reaches(label, 'ArrowRight');
  await tv.press('Enter');
  await reaches('Limpar', 'ArrowDown');
  await reaches('▶ Iniciar Playlist', 'ArrowRight');
  const recording = await tv.record();
  await tv.press('Enter');
  await sleep(5000);
  const scenes = await recording.stop([film, 'cafe-fresco.mp4']);
  const fromFilm = scenes.slice(scenes.findIndex(({ file }) => file !== null));
  expect(fromFilm.map(({ file }) => file)).toEqual(next ? [film, next] : [film]);
});
