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

test('a screen that the service has given to another account plays what that one has for it', async () => {
  const screen = tv.server.screens.find(tv.state.tvId);
  if (!screen?.pairing) throw new Error('The screen isn’t paired');
  screen.pairing = { ...screen.pairing, id: 'next', userId: 'user_next' };
  await tv.pass(10 * MINUTE);
  expect(tv.state).toMatchObject({ userId: 'user_next', tvState: 'playing' });
  expect(tv.state.medias).toHaveLength(5);
});

test('what costs a screen its login is told in the words that the service counts', async () => {
  vi.spyOn(tv.server.screens, 'recover').mockReturnValue(null);
  const { getLogger } = await import('../../../services/logging/getLogger');
  const tell = vi.spyOn(getLogger('event'), 'warn');
  const { httpService } = await import('../../../services/http/httpService');
  Object.assign(tv.server.conditions, BROKEN_TOKENS);
  for (const _ of [1, 2, 3]) await httpService.getMediaList().catch(() => undefined);
  await tv.pass(1000);
  const event = { eventType: 'despareamento_decision', permit: true, clear_tv_id: false };
  expect(tell).toHaveBeenLastCalledWith('despareamento_decision', {
    ...event,
    reason: 'http_unauthorized_persistent',
    source: 'initializationActions.unauthorized',
    count: 3,
    refreshOutcome: 'rejected',
  });

  tv.server.recover();
  tv.server.conditions.accessTokenS = 3600;
  await tv.pair();
  const { expiresAt } = tv.state;
  tv.loseNetwork();
  await tv.pass(2 * HOUR);
  Object.assign(tv.server.conditions, BROKEN_TOKENS);
  tv.findNetwork();
  const { useTVStore } = await import('../tvStore');
  const { renewWhenExpired } = await import('./renewLogin');
  // At a real return, the refused reports may be quicker.
  void renewWhenExpired(useTVStore, 'initializationActions.expired_on_reconnection');
  await tv.pass(1000);
  expect(tell).toHaveBeenLastCalledWith('despareamento_decision', {
    ...event,
    reason: 'refresh_failed_persistent',
    source: 'initializationActions.expired_on_reconnection',
    expiresAt,
    refresh_attempted: true,
    httpStatus: 401,
    lifecycle_reason: 'refresh_token_invalid',
  });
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
