import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { Television } from './Television';

let tv: Television;

const order = (fields: object) =>
  fetch(new URL('dashboard/networks/orders', tv.simulator.address), {
    method: 'POST',
    body: JSON.stringify(fields),
  });

const networks = async () => {
  const state = await fetch(new URL('dashboard/networks/state', tv.simulator.address));
  return ((await state.json()) as { networks: string[] }).networks;
};

/** In place of the television that is there, one with this version of Android. */
const start = async (android: string) => {
  await tv.losePower(async () => {
    await order({ order: 'television', android, wifiControl: 'yes', keyService: 'yes' });
    await order({ order: 'permission', permission: 'granted' });
  });
  await tv.pairingCode();
};

const reaches = (label: string, key: string) =>
  vi.waitUntil(async () => (await tv.press(key)) === label, { timeout: 10_000, interval: 300 });

beforeEach(async () => {
  tv = await Television.start();
});

afterEach(() => tv.stop());

test('with the keys alone somebody brings the television into another network, and leaves again', async () => {
  await start('9');
  for (let presses = 0; presses < 4; presses += 1) await tv.press('ArrowLeft');
  await reaches('Ver redes disponíveis', 'ArrowLeft');
  await tv.press('Enter');
  await reaches('Rede Escritório, 90% de sinal, protegida', 'ArrowDown');
  await tv.press('Enter');
  await tv.type('senha123');
  await reaches('Conectar', 'ArrowDown');
  await tv.press('Enter');
  await vi.waitUntil(async () => (await networks()).some((each) => /^Escritório.*em uso$/.test(each)), {
    timeout: 10_000,
  });
  await reaches('Atualizações', 'Escape');
  expect(await tv.pairingCode()).toMatch(/^\d{6}$/);
});

test('on a newer television the same keys lead to its own settings, and Back leads out of them', async () => {
  await start('12');
  for (let presses = 0; presses < 5; presses += 1) await tv.press('ArrowLeft');
  await tv.shows('Configurações da TV');
  await reaches('Atualizações', 'Escape');
  expect(await tv.pairingCode()).toMatch(/^\d{6}$/);
});
