import { afterEach, beforeEach, expect, test, vi } from 'vitest';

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

test('an ordinary screen is as well after eight days as on the first, and has left nothing behind', async () => {
  const tv = new Television();
  // A quarter of the usual: what a month does to a login happens here in a week.
  tv.server.conditions.accessTokenS /= 4;
  tv.server.conditions.refreshTokenS /= 4;
  await tv.start();
  await tv.pass(HOUR);
  await tv.pair();
  const { tvId, token } = tv.state;
  await tv.pass(23 * HOUR);
  const timers = vi.getTimerCount();
  const { network, applicationState } = tv.device;
  const newListeners = [vi.spyOn(network, 'subscribe'), vi.spyOn(applicationState, 'subscribe')];

  for (let day = 1; day <= 8; day++) {
    await spendDay(tv, day);
    expect(vi.getTimerCount(), `timers after day ${day}`).toBe(timers);
  }

  expect(tv.state).toMatchObject({ connected: true, authenticated: true, tvId, error: null });
  expect(tv.state.token).not.toBe(token);
  expect(tv.server.connections().map(({ isAuthenticated }) => isAuthenticated)).toEqual([true]);
  newListeners.forEach((subscribe) => expect(subscribe).not.toHaveBeenCalled());
}, 300_000);

test('a screen that nobody pairs shows a good code for days, whatever happens to its server', async () => {
  const tv = new Television();
  await tv.start();
  for (let day = 5; day <= 7; day++) {
    await spendDay(tv, day);
    expect(tv.showsGoodCode).toBe(true);
  }
}, 300_000);
