import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { Television } from '../testing/Television';

const MINUTE = 60_000;

let tv: Television;

beforeEach(async () => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5) });
  tv = new Television();
  await tv.start();
});

afterEach(() => {
  vi.useRealTimers();
});

async function hear(data: object): Promise<void> {
  // Made-up tokens, which are none to the stand-in, are good enough here.
  tv.device.server.answer(/\/api\/media$/, () => ({ body: [] }));
  tv.device.server.answer(/\/api\/metrics\//, () => ({ body: { success: true } }));
  tv.server.send(tv.state.tvId, { type: 'tv_code_authenticate', data });
  await tv.pass(MINUTE);
}

const tokens = (owner: string) => ({ success: true, accessToken: `${owner}.access.token`, userId: owner });

test('tokens are taken under any spelling of this screen’s id, and under no other', async () => {
  const { tvId } = tv.state;
  await hear({ ...tokens('ana'), tvId: 'tv_11111111-1111-4111-8111-111111111111' });
  expect(tv.state.authenticated).toBe(false);
  await hear({ ...tokens('ana'), tvId: ` ${tvId.toUpperCase()} `, screenLocked: true });
  expect(tv.state).toMatchObject({ authenticated: true, userId: 'ana', tvId, isScreenLocked: true });
});

test('a new token that comes alone leaves the screen the one by which it renews its login', async () => {
  await tv.pair();
  const { persistenceService } = await import('../../../services/persistenceService');
  const before = await persistenceService.getAuthData();
  expect(before?.refreshToken).toBeTruthy();
  const { tvId, userId } = tv.state;
  await hear({ ...tokens(userId ?? ''), tvId, refreshToken: null, refreshExpiresAt: null });
  const { refreshToken, refreshExpiresAt } = before ?? {};
  expect(await persistenceService.getAuthData()).toMatchObject({
    token: tv.state.token,
    refreshToken,
    refreshExpiresAt,
  });
});

test('a greeting with the login that the screen has may bring the means to renew it', async () => {
  await tv.pair();
  const { tvId, userId, token } = tv.state;
  await hear({ success: true, accessToken: token, userId, tvId, refreshToken: 'next', isReconnection: true });
  const { persistenceService } = await import('../../../services/persistenceService');
  expect(await persistenceService.getAuthData()).toMatchObject({ token, refreshToken: 'next' });
});

test('for half an hour after its last token, a screen takes none of another account', async () => {
  const { tvId } = tv.state;
  await hear({ ...tokens('ana'), tvId });
  await tv.pass(10 * MINUTE);
  await hear({ ...tokens('bia'), tvId });
  expect(tv.state.userId).toBe('ana');
  await tv.pass(20 * MINUTE);
  await hear({ ...tokens('bia'), tvId });
  expect(tv.state).toMatchObject({ userId: 'bia', token: 'bia.access.token' });
});

test('a refused code is replaced by a new one, and a late refusal says nothing to a paired screen', async () => {
  const { tvId, pairingCode } = tv.state;
  await hear({ success: false, error: 'expired', tvId });
  expect(tv.state.pairingCode).not.toBe(pairingCode);
  expect(tv.showsGoodCode).toBe(true);

  await tv.pair();
  const { token } = tv.state;
  await hear({ success: false, error: 'expired', tvId });
  expect(tv.state).toMatchObject({ authenticated: true, token, tvId });
});

test('tokens without an owner change nothing, and the search for a pairing goes on', async () => {
  const { tvId, pairingCode } = tv.state;
  await hear({ success: true, accessToken: 'a.b.c', tvId });
  expect(tv.state).toMatchObject({ authenticated: false, pairingCode });
  tv.server.conditions.pairingRoad = 'polling';
  await tv.pair();
  await tv.pass(MINUTE);
  expect(tv.state.authenticated).toBe(true);
});
