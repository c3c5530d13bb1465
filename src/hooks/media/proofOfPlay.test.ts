/*
 * Takes a simulated television through its owner's orders and through sleep, and checks which
 * proofs of play and health events reach the server. Time is fake and moves only as the tests let
 * it pass. Each test begins five seconds after a forced change of item, in a playlist of three.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { numberedPlaylist } from '../../../simulator/service/media/playlists';
import { Television } from '../../stores/tv/testing/Television';

const MINUTE = 60_000;

let tv: Television;

beforeEach(async () => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5, 12) });
  tv = new Television();
  await tv.start();
  await tv.pair();
  // At 60 seconds each, a full showing is reported as 60, so any other number marks one that was
  // cut short.
  const medias = numberedPlaylist(3).map((item) => ({ ...item, displayDuration: 60 }));
  tv.server.sendPlaylist(tv.state.tvId, { medias });
  await tv.pass(5 * MINUTE);
  tv.state.nextMedia();
  await tv.pass(5_000);
});

afterEach(() => {
  vi.useRealTimers();
});

const order = async (type: string, data: object = {}) => {
  tv.server.send(tv.state.tvId, { type, data });
  await tv.pass(3_000);
};

/** What the server has been told over HTTP since the last call. */
async function told(kind: 'play' | 'health-events') {
  // Reports travel in batches, and two minutes let the pending ones go out. Showings that end
  // meanwhile are in the result too.
  await tv.pass(2 * MINUTE);
  return tv.server.reports
    .of(`/api/metrics/${kind}/batch`)
    .latest.flatMap(
      ({ body }) => (body as { events: { viewTimeSec?: number; eventType?: string }[] }).events,
    );
}

test('what the owner cuts short is proved, and no fault of the player', async () => {
  for (const action of ['next', 'previous', 'previous']) await order('media_control', { action });
  await order('screen_lock_request');
  await order('screen_unlock_request');
  await order('config_mode_changed', { newMode: 'price_table' });
  await order('config_mode_changed', { newMode: 'playlist' });
  const seconds = (await told('play')).map(({ viewTimeSec }) => viewTimeSec);
  // The orders come 3 seconds apart, far less than the 60 that a full showing takes.
  expect(seconds.filter((each) => each !== 60).length).toBeGreaterThanOrEqual(6);
  expect(await told('health-events')).toEqual([]);
});

test('a picture on which the television fell asleep was seen until then', async () => {
  tv.device.intents.refusesReturn = true;
  tv.device.applicationState.change('background');
  await tv.pass(100);
  await tv.freeze(10 * MINUTE);
  tv.device.applicationState.change('active');
  const seconds = (await told('play')).map(({ viewTimeSec }) => viewTimeSec);
  // The 5 seconds are those that passed before the change to the background. The ten minutes of
  // sleep must not count, so no showing may exceed 60.
  expect(seconds).toContain(5);
  expect(Math.max(...seconds.map(Number))).toBe(60);
  expect(await told('health-events')).toEqual([]);
});
