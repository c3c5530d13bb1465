import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import type { Conditions } from '../../../../simulator/service/conditions';
import { Television } from '../testing/Television';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;

let tv: Television;

beforeEach(async () => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5) });
  tv = new Television();
  tv.server.conditions.accessTokenS = 3600;
  await tv.start();
  await tv.pair();
  await tv.pass(MINUTE);
});

afterEach(() => {
  vi.useRealTimers();
});

const asked = (path: string) => tv.device.server.requests.filter(({ url }) => url.endsWith(path)).length;

const BROKEN_TOKENS = { refusesAccessTokens: true, refusesRefreshTokens: true };

test.each<[string, Partial<Conditions>, number]>([
  ['401 to everything for a minute', { failWith: 401 }, MINUTE],
  ['403 to everything for two hours', { failWith: 403 }, 2 * HOUR],
  ['no token for half an hour', BROKEN_TOKENS, 30 * MINUTE],
])('a server that answers %s costs no screen its pairing', async (_, trouble, ms) => {
  const { tvId, medias } = tv.state;
  expect(medias).toHaveLength(5);
  Object.assign(tv.server.conditions, trouble);
  tv.server.drop();
  const pairings = vi.fn<(isPaired: boolean) => void>();
  for (let passed = 0; passed < ms; passed += MINUTE) {
    await tv.pass(MINUTE);
    pairings(tv.state.authenticated);
  }
  expect(pairings).not.toHaveBeenCalledWith(false);
  expect(asked('/recover-by-device')).toBeLessThan(20);

  tv.server.recover();
  await tv.pass(35 * MINUTE);
  expect(tv.state).toMatchObject({ authenticated: true, connected: true, tvId });
  expect(tv.state.medias).toHaveLength(5);
  expect(tv.server.connections(tvId)[0]?.isAuthenticated).toBe(true);
});

test('a screen that its server doesn’t know any more shows a code, and is back when it does', async () => {
  const { tvId } = tv.state;
  const recover = vi.spyOn(tv.server.screens, 'recover').mockReturnValue(null);
  Object.assign(tv.server.conditions, BROKEN_TOKENS);
  await tv.pass(10 * MINUTE);
  expect(tv.state).toMatchObject({ authenticated: false, token: null, _mediaSyncInterval: null });
  expect(tv.showsGoodCode).toBe(true);

  recover.mockRestore();
  tv.server.recover();
  await tv.pass(2 * HOUR);
  expect(tv.state).toMatchObject({ authenticated: true, tvId });
  expect(tv.state.medias).toHaveLength(5);
});

test.each([true, false])(
  'a login that can’t be renewed ends with a new one when the server knows the device (%s), else at a code',
  async (isKnown) => {
    const { persistenceService } = await import('../../../services/persistenceService');
    await persistenceService.updateAuthData((stored) => {
      if (stored.kind !== 'found') return null;
      const { refreshToken: _refreshToken, ...record } = stored.record;
      return record;
    });
    if (!isKnown) vi.spyOn(tv.server.screens, 'recover').mockReturnValue(null);
    await tv.pass(50 * MINUTE);
    expect(tv.state.authenticated).toBe(true);
    await tv.pass(20 * MINUTE);
    expect(tv.state.authenticated).toBe(isKnown);
    expect(tv.showsGoodCode).toBe(!isKnown);
  },
);

test('a token that expires during a connection is renewed, though nothing is refused', async () => {
  const screen = tv.server.screens.find(tv.state.tvId);
  if (screen) vi.spyOn(tv.server.screens, 'identify').mockReturnValue({ kind: 'accepted', screen });
  await tv.pass(58 * MINUTE);
  expect(asked('/refresh-token')).toBe(0);
  await tv.pass(2 * MINUTE);
  expect(asked('/refresh-token')).toBe(1);
});
