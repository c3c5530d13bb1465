import { afterEach, beforeEach, expect, test, vi } from 'vitest';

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

beforeEach(async () => {
  tv = await Television.start();
});

afterEach(() => tv.stop());

test('with the keys alone somebody plays two files of a stick, until it is pulled', async () => {
  await order({ order: 'plug', stick: 'OFERTAS', place: 'usual' });
  const code = await tv.pairingCode();
  for (const key of OPEN) await tv.press(key);
  await tv.shows('Mídia Local (USB)');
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
