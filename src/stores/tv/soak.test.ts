import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { numberedPlaylist } from '../../../simulator/service/media/playlists';
import { Television } from './testing/Television';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5) });
  // To print what a screen logs in a week takes longer than the week.
  for (const level of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation(() => undefined);
  }
});

afterEach(() => {
  vi.useRealTimers();
});

/** From midnight to midnight. */
async function spendDay(tv: Television, day: number): Promise<void> {
  await tv.pass(2 * HOUR);
  tv.loseNetwork();
  await tv.pass(day % 7 === 0 ? 8 * HOUR : HOUR);
  tv.findNetwork();
  await tv.pass(4 * HOUR);
  if (day % 3 === 0) {
    tv.server.close(1001, 'going_away');
    tv.server.conditions.reachability = 'refuse';
    await tv.pass(4 * MINUTE);
    tv.server.recover();
  }
  if (day % 2 === 0) {
    tv.server.conditions.reachability = 'silent';
    await tv.pass(10 * MINUTE);
    tv.server.recover();
  }
  const midnight = Math.ceil(Date.now() / (24 * HOUR)) * 24 * HOUR;
  await tv.pass(midnight - Date.now());
}

test('an ordinary screen is as well after five days as on the first, and has left nothing behind', async () => {
  const tv = new Television();
  // An eighth of the usual: what a month does to a login happens here in four days.
  tv.server.conditions.accessTokenS /= 8;
  tv.server.conditions.refreshTokenS /= 8;
  await tv.start();
  await tv.pass(HOUR);
  await tv.pair();
  const { tvId, token } = tv.state;
  const medias = numberedPlaylist(3).map((item) => ({ ...item, displayDuration: 600 }));
  tv.server.sendPlaylist(tvId, { medias });
  const footprints: { timers: number; entries: number }[] = [];
  for (let day = 1; day <= 5; day++) {
    await spendDay(tv, day);
    footprints.push({ timers: vi.getTimerCount(), entries: tv.device.storage.entries.size });
  }

  expect(tv.state).toMatchObject({ connected: true, authenticated: true, tvId, error: null });
  expect(tv.state.token).not.toBe(token);
  expect(tv.server.connections().map(({ isAuthenticated }) => isAuthenticated)).toEqual([true]);
  expect(tv.reloads).toBe(5);
  const [, second, , , last] = footprints;
  // An item may just end, or something be on its way to the disk.
  expect(last?.timers).toBeLessThan((second?.timers ?? 0) + 3);
  expect(last?.entries).toBeLessThan((second?.entries ?? 0) + 3);
}, 300_000);

test('a screen that nobody pairs shows a good code after a bad afternoon', async () => {
  vi.setSystemTime(Date.UTC(2026, 0, 5, 15));
  const tv = new Television();
  await tv.start();
  await spendDay(tv, 6);
  expect(tv.showsGoodCode).toBe(true);
}, 300_000);
