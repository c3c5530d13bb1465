import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { samplePlaylist } from '../../../../simulator/service/media/playlists';
import { Television } from '../testing/Television';

const MINUTE = 60_000;

let tv: Television;

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5) });
  tv = new Television();
});

afterEach(() => void vi.useRealTimers());

test('a screen gets its films and pictures also where nobody is at the first addresses of a server', async () => {
  tv.device.server.deadAddresses = 5;
  await tv.start();
  await tv.pair();
  await tv.pass(5 * MINUTE);
  expect(tv.shown).not.toEqual([]);
});

test('a playlist reaches a screen whose connections have silently died', async () => {
  await tv.start();
  await tv.pair();
  await tv.pass(5 * MINUTE);
  tv.loseLine();
  tv.device.server.requests.length = 0;
  const medias = samplePlaylist().slice(0, 1);
  tv.server.sendPlaylist(tv.state.tvId, { medias });
  await tv.pass(10 * MINUTE);
  expect(tv.state.medias).toHaveLength(1);
  expect(tv.device.server.requests).not.toEqual([]);
  expect(tv.server.connections()).toHaveLength(1);
});
