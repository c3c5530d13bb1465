import { readdir, rm, writeFile } from 'node:fs/promises';
import path from 'node:path';

import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { Television } from './Television';

let tv: Television;

beforeEach(async () => {
  tv = await Television.start({ hasOwnClock: true });
});

afterEach(() => tv.stop());

async function pair(): Promise<string> {
  const screen = tv.service.pair(await tv.pairingCode());
  await tv.plays();
  return screen?.tvId ?? '';
}

test('a screen is paired, stays so over a restart, and shows a new code when it is removed', async () => {
  const firstCode = await tv.pairingCode();
  const tvId = await pair();

  await tv.losePower();
  await tv.plays();

  tv.service.remove(tvId);
  expect(await tv.pairingCode()).not.toBe(firstCode);
  await tv.losePower();
  await tv.pairingCode();
});

test('a pairing arrives although its message is lost', async () => {
  tv.service.conditions.pairingRoad = 'polling';
  tv.service.pair(await tv.pairingCode());
  // Until the screen asks for it.
  await tv.wait(10);
  await tv.plays();
});

test('a screen plays through a power cut without its service, and comes back when the service does', async () => {
  const tvId = await pair();
  tv.service.conditions.reachability = 'refuse';
  tv.service.drop();
  await tv.losePower();
  await tv.plays();

  tv.service.recover();
  await vi.waitUntil(() => tv.service.connections(tvId).length === 1, { timeout: 30_000 });
  await tv.plays();
});

test('a screen knows who it is from one copy of its login in three', async () => {
  await pair();
  await tv.losePower(async () => {
    await rm(path.join(tv.folder, 'secrets'), { recursive: true });
    const storage = path.join(tv.folder, 'storage');
    for (const entry of await readdir(storage)) {
      if (entry.includes('tv_data')) await writeFile(path.join(storage, entry), '{"data":');
    }
  });
  await tv.plays();
});
