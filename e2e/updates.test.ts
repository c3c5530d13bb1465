import { readFile } from 'node:fs/promises';
import path from 'node:path';

import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { Television } from './Television';

let tv: Television;

beforeEach(async () => {
  tv = await Television.start({ hasOwnClock: true });
  tv.service.pair(await tv.pairingCode());
  await tv.plays();
});

afterEach(() => tv.stop());

const ask = (question: 'orders' | 'state', request?: RequestInit) =>
  fetch(new URL(`dashboard/updates/${question}`, tv.simulator.address), request);

const order = (fields: object) => ask('orders', { method: 'POST', body: JSON.stringify(fields) });

const installed = async () => (await (await ask('state')).json()) as { logic: string; package: string };

const reports = () =>
  tv.service.notebook.notes
    .map(({ message }) => message)
    .filter(({ type }) => type === 'native_update_status')
    .map(({ data }) => (data as { phase: string }).phase);

test('new logic arrives while a playlist plays: the picture comes back by itself, with the new version', async () => {
  const eventually = (isSo: () => Promise<boolean>) =>
    vi.waitUntil(
      async () => {
        // The page may be just starting anew.
        await tv.wait(5).catch(() => undefined);
        return isSo();
      },
      { timeout: 40_000, interval: 300 },
    );
  await order({ order: 'logic', start: 'works' });
  await eventually(async () => (await installed()).logic === '1.0.1');
  await tv.plays();
  const status = path.join(tv.folder, 'storage', '@quenvaris%2Flast_update_status');
  await eventually(async () => (await readFile(status, 'utf8').catch(() => '')) === 'applied');
});

test('a new package is installed, and the next start says so', async () => {
  await order({ order: 'package', installMethod: 'silent', fault: 'none' });
  await vi.waitUntil(() => reports().includes('installed'), { timeout: 60_000 });
  expect((await installed()).package).toBe('1.2.0');
  await tv.plays();
}, 120_000);

test('a package that the installer refuses leaves the screen playing', async () => {
  await order({ order: 'package', installMethod: 'silent', fault: 'certificate' });
  await vi.waitUntil(() => reports().includes('failed'), { timeout: 60_000 });
  await tv.plays();
}, 120_000);
