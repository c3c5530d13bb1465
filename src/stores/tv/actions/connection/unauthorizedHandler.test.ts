/*
 * Checks how many refusals it takes before the handler refreshes the token, and what a refused
 * refresh leads to. setUp puts the handler on a bare store and fixes the outcome of
 * forceRefreshNow, so the tests can count its calls. The last test uses a whole simulated screen
 * instead, where the refusals come from the server.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { tokenLifecycle, type TokenRefreshOutcome } from '../../../../services/auth/tokenLifecycle';
import { Television } from '../../testing/Television';
import { createTVStore } from '../../tvStore';
import { createUnauthorizedHandler } from './unauthorizedHandler';

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5) });
});

afterEach(() => {
  vi.useRealTimers();
});

function setUp(outcome: TokenRefreshOutcome, token: string | null = 'jwt') {
  const { getState: get, setState: set } = createTVStore();
  set({ authenticated: token !== null, token, userId: 'owner', tvState: 'playing' });
  const refresh = vi.spyOn(tokenLifecycle, 'forceRefreshNow').mockResolvedValue(outcome);
  const refuse = createUnauthorizedHandler({ set, get });
  // Each wait passes before its refusal. The final advance by 0 lets pending promises settle, and
  // the number returned counts the refreshes since the set-up.
  const refuseAfter = async (...waits: number[]) => {
    for (const wait of waits) {
      await vi.advanceTimersByTimeAsync(wait);
      refuse();
    }
    await vi.advanceTimersByTimeAsync(0);
    return refresh.mock.calls.length;
  };
  return { get, refuseAfter };
}

test('only the third refusal within a minute leads to a refresh, and each further one to another', async () => {
  const { get, refuseAfter } = setUp({ kind: 'failed', reason: 'network' });
  // The refusals fall at 0, 30 and 61 s. The third lies more than 60 s after the first, so it
  // opens a new window with a count of 1.
  expect(await refuseAfter(0, 30_000, 31_000)).toBe(0);
  // At 71 and 81 s the count in the new window reaches 2 and then 3, which brings the first
  // refresh.
  expect(await refuseAfter(10_000, 10_000)).toBe(1);
  // A failed refresh doesn't reset the count, so the fourth refusal is over the threshold too.
  expect(await refuseAfter(10_000)).toBe(2);
  expect(get()).toMatchObject({ authenticated: true, token: 'jwt' });
});

test('the refusals of an unpaired screen are not counted', async () => {
  const { refuseAfter } = setUp({ kind: 'failed', reason: 'network' }, null);
  expect(await refuseAfter(0, 0, 0, 0)).toBe(0);
});

test('a refused refresh ends the pairing, and the screen shows a new code', async () => {
  const tv = new Television();
  await tv.start();
  await tv.pair();
  const { tvId } = tv.state;
  Object.assign(tv.server.conditions, { refusesAccessTokens: true, refusesRefreshTokens: true });
  // Three refused requests are just enough to reach the threshold.
  for (let attempt = 0; attempt < 3; attempt++) {
    tv.state._mediaService?.setAuthToken(tv.state.token);
    await tv.state._mediaService?.getMedias().catch(() => undefined);
  }
  await tv.pass(10_000);
  expect(tv.state).toMatchObject({ authenticated: false, token: null, tvState: 'waiting_pairing', tvId });
  expect(tv.state._mediaSyncInterval).toBeNull();
  expect(tv.showsGoodCode).toBe(true);
});
