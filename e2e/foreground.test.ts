import { afterEach, expect, test, vi } from 'vitest';

import { Television } from './Television';

let tv: Television;

afterEach(() => tv.stop());

const ask = (question: 'orders' | 'state', request?: RequestInit) =>
  fetch(new URL(`dashboard/device/${question}`, tv.simulator.address), request);

const order = (fields: object) => ask('orders', { method: 'POST', body: JSON.stringify(fields) });

const state = async () => (await (await ask('state')).json()) as { scene: string; light: string };

test('the player comes back from behind another application as soon as the system lets it, and keeps its light', async () => {
  tv = await Television.start({ hasOwnClock: true });
  tv.service.pair(await tv.pairingCode());
  await tv.plays();
  const eventually = (isSo: () => Promise<boolean>) =>
    vi.waitUntil(
      async () => {
        await tv.wait(30);
        return isSo();
      },
      { timeout: 30_000, interval: 300 },
    );

  await order({ order: 'return', isAllowed: 'no' });
  await order({ order: 'scene', scene: 'application' });
  await tv.shows('Outro aplicativo');
  await tv.wait(20);
  expect((await state()).scene).toBe('application');
  await order({ order: 'return', isAllowed: 'yes' });
  await eventually(async () => (await state()).scene === 'player');
  await tv.plays();

  // The player may look after its light at this very moment.
  await vi.waitUntil(async () => {
    await order({ order: 'forgetLight' });
    return (await state()).light.includes('Apagaria');
  });
  await eventually(async () => (await state()).light.includes('mantém'));
});
