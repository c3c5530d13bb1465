import { afterEach, beforeEach, expect, test } from 'vitest';

import { Television } from './Television';

let tv: Television;
let tvId = '';

beforeEach(async () => {
  tv = await Television.start();
  tvId = tv.service.pair(await tv.pairingCode())?.tvId ?? '';
  await tv.plays();
});

afterEach(() => tv.stop());

/** As the forms of the dashboard's page send it. */
async function order(fields: object): Promise<void> {
  const address = new URL('dashboard/shop/orders', tv.simulator.address);
  const response = await fetch(address, { method: 'POST', body: JSON.stringify(fields) });
  expect(await response.json()).toEqual({ done: true });
}

test('a screen goes from playlist to prices, to a page and back; new prices show at once and outlive a power cut without network', async () => {
  for (const content of ['price_table', 'board']) {
    const isTable = content === 'price_table';
    await order({ order: 'show', content });
    await tv.shows(isTable ? 'TABELA DE PREÇOS' : 'Preços de hoje');
    const price = isTable ? '71.35' : '68.15';
    await order({ order: 'price', good: 'Picanha', price });
    await tv.shows(price.replace('.', ','));

    tv.service.conditions.reachability = 'refuse';
    tv.service.drop();
    await tv.losePower();
    await tv.shows(price.replace('.', ','));
    await tv.losePower(async () => tv.service.recover());
    await expect.poll(() => tv.service.connections(tvId).length, { timeout: 30_000 }).toBe(1);
  }
  await order({ order: 'show', content: 'playlist' });
  await tv.plays();
}, 120_000);
