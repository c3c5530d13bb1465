/** Most calls of a television's modules take turns on one thread. */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { changed } from '../../../simulator/service/media/playlists';
import type { MemoryDevice } from '../../platform/memory';
import { Television } from './testing/Television';

const MINUTE = 60_000;

let tv: Television;

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5, 12) });
  for (const level of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation(() => undefined);
  }
  tv = new Television();
});

afterEach(() => {
  vi.useRealTimers();
});

/** From the next start on, and at every one after that. */
function breakKeyStore(device: MemoryDevice): void {
  const restart = device.restart.bind(device);
  vi.spyOn(device, 'restart').mockImplementation(() => {
    const next = restart();
    for (const call of ['get', 'set', 'delete'] as const) next.secureStorage.hang(call);
    breakKeyStore(next);
    return next;
  });
}

async function pairAndPlay(): Promise<void> {
  await tv.start();
  await tv.pair();
  await tv.pass(MINUTE);
}

test('a key store that never answers costs a paired screen one restart', async () => {
  await pairAndPlay();
  tv.loseNetwork();
  breakKeyStore(tv.device);
  await tv.restart();
  await tv.pass(MINUTE);
  expect(tv.shown).toHaveLength(1);
  expect(tv.reloads).toBe(1);
  await tv.restart();
  expect(tv.shown).toHaveLength(1);
  await tv.pass(60 * MINUTE);
  expect(tv.shown).toHaveLength(1);
  expect(tv.reloads).toBe(1);
});

test('a television whose key store has never answered can be paired, and stays so', async () => {
  breakKeyStore(tv.device);
  await tv.restart();
  await tv.pass(2 * MINUTE);
  await tv.pair();
  await tv.pass(MINUTE);
  expect(tv.shown).toHaveLength(1);
  await tv.restart();
  expect(tv.state).toMatchObject({ authenticated: true, connected: true });
  expect(tv.shown).toHaveLength(1);
});

test('on a slow thread the playlist starts, and goes on while a large film comes', async () => {
  tv.device.sharedThread.callMs = 50;
  await pairAndPlay();
  await tv.restart();
  expect(tv.shown).toHaveLength(1);

  tv.device.sharedThread.bytesPerMs = 1;
  const { playlist } = tv.server.screens.find(tv.state.tvId) ?? {};
  const replaced = changed(playlist ?? [], 'amostra-4', 'replace', tv.server.now());
  // A film that is large enough to matter is too large for a SHA-256.
  tv.server.sendPlaylist(tv.state.tvId, {
    medias: (replaced ?? []).map((item) => ({ ...item, deliverySha256: null })),
  });
  for (let round = 0; round < 4; round += 1) {
    const seen = [];
    for (let minute = 0; minute < 5; minute += 1) {
      await tv.pass(MINUTE);
      seen.push(...tv.shown);
    }
    expect(new Set(seen).size).toBe(5);
  }
});
