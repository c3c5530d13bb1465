/*
 * Takes a simulated screen through losses of network and server trouble, and checks whether it
 * keeps its login, renews its token or goes back to showing a code. Each test pairs its own
 * Television, changes the conditions of server or device, and lets fake time pass before it reads
 * the state. The waits are part of each scenario, because reconnecting and refreshing happen on
 * timers and in promises.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import type { Conditions } from '../../../../../simulator/service/conditions';
import { Television } from '../../testing/Television';

const HOUR = 3_600_000;

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5) });
});

afterEach(() => {
  vi.useRealTimers();
});

test.each<[string, Partial<Conditions>, 'renewed' | 'kept' | 'given up']>([
  ['renews its token', {}, 'renewed'],
  ['keeps its login when the server has trouble of its own', { failWith: 503 }, 'kept'],
  ['shows a new code when its login is refused', { refusesRefreshTokens: true }, 'given up'],
])('a screen whose token expired while it was offline %s', async (_, conditions, outcome) => {
  const tv = new Television();
  // Tokens last 3600 s, so two hours without a network leave this one long expired.
  tv.server.conditions.accessTokenS = 3600;
  await tv.start();
  await tv.pair();
  const { token, tvId } = tv.state;
  tv.loseNetwork();
  await tv.pass(2 * HOUR);
  // Set while the screen is still offline, so that its first requests after the return already
  // meet these conditions.
  Object.assign(tv.server.conditions, conditions);
  tv.findNetwork();
  await tv.pass(40_000);

  // The tvId survives all three outcomes; only a refused login costs the authentication.
  expect(tv.state).toMatchObject({ connected: true, tvId, authenticated: outcome !== 'given up' });
  expect(tv.showsGoodCode).toBe(outcome === 'given up');
  if (outcome === 'kept') expect(tv.state.token).toBe(token);
  if (outcome !== 'renewed') return;
  expect(tv.state.token).not.toBe(token);
  expect(tv.server.screens.identify(tv.state.token ?? '').kind).toBe('accepted');
});

test('a screen that was removed from its account while it was offline learns it at its return', async () => {
  const tv = new Television();
  await tv.start();
  await tv.pair();
  tv.loseNetwork();
  await tv.pass(HOUR);
  // Removed while nothing can reach the screen, so it has to find out by itself later.
  tv.server.remove(tv.state.tvId);
  tv.findNetwork();
  await tv.pass(60_000);
  expect(tv.state).toMatchObject({ connected: true, authenticated: false, token: null, medias: [] });
  expect(tv.showsGoodCode).toBe(true);
});

test('a screen whose disk could not take its login keeps it over a reconnection', async () => {
  const tv = new Television();
  await tv.start();
  // The writes fail from before the pairing, which leaves the store as the place where the login
  // is held.
  tv.device.storage.fail('set');
  tv.device.secureStorage.fail('set');
  tv.device.files.fillDisk();
  await tv.pair();
  const { token } = tv.state;
  tv.loseNetwork();
  await tv.pass(60_000);
  tv.findNetwork();
  await tv.pass(60_000);
  expect(tv.state).toMatchObject({ connected: true, authenticated: true, token });
});

test('a server that cannot renew a token is not asked with every message that it sends', async () => {
  const tv = new Television();
  tv.server.conditions.accessTokenS = 3600;
  await tv.start();
  await tv.pair();
  const { tvId } = tv.state;
  const asked = () => tv.device.server.requests.filter(({ url }) => url.endsWith('/refresh-token')).length;
  tv.server.conditions.failWith = 503;
  await tv.pass(2 * HOUR);
  // The two hours of failures have produced requests of their own, so only the difference counts.
  const before = asked();
  for (let second = 0; second < 60; second += 1) {
    tv.server.send(tvId, { type: 'media_playing' });
    await tv.pass(1000);
  }
  // Sixty messages arrive, one a second; a refresh for each would give about 60 requests, far
  // above the limit.
  expect(asked() - before).toBeLessThan(10);
  tv.server.conditions.failWith = null;
  await tv.pass(60_000);
  expect(tv.server.screens.identify(tv.state.token ?? '').kind).toBe('accepted');
});
