/*
 * Runs a simulated television against its simulated server on fake timers, from the opening of the
 * socket to a login or a pairing code. The cases disturb that path: a connection cut halfway, a
 * server without codes, a pushed code, and late word of an earlier pairing.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { sleep } from '../../../../lib/sleep';
import { Television } from '../../testing/Television';

let tv: Television;

beforeEach(() => {
  // The fake clock comes before the television, so that whatever it schedules runs on that clock.
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5) });
  tv = new Television();
});

afterEach(() => {
  vi.useRealTimers();
});

test('a connection that ends while the screen still gets ready leaves it disconnected', async () => {
  await tv.start();
  await tv.pair();
  tv.loseNetwork();
  await tv.pass(60_000);
  // Each read now takes five seconds, so the open sequence is still waiting in its first step when
  // the network goes.
  vi.spyOn(tv.device.storage, 'get').mockImplementation(() => sleep(5000).then(() => null));
  const authentications = tv.heard('authenticate').length;

  tv.findNetwork();
  // Goes timer by timer to stop right after the connection opens; one long jump could run past the
  // slow read.
  while (!tv.state.connected) await vi.advanceTimersToNextTimerAsync();
  tv.loseNetwork();
  await tv.pass(10_000);
  expect(tv.state).toMatchObject({ connected: false, error: 'Erro de conexão WebSocket' });
  // The sequence noticed the lost connection after that step and never got as far as logging in.
  expect(tv.heard('authenticate')).toHaveLength(authentications);
});

test('a screen whose server gives no codes for a while shows one soon after', async () => {
  const noCodes = vi.spyOn(tv.server.screens, 'issueCode').mockReturnValue({ value: '', expiresAt: 0 });
  await tv.start();
  await tv.pass(600_000);
  expect(tv.state).toMatchObject({ connected: true, pairingCode: '' });
  const connection = tv.server.connections()[0];

  noCodes.mockRestore();
  // The pairing watch looks every 60 seconds, so two minutes are enough for a new attempt.
  await tv.pass(120_000);
  expect(tv.showsGoodCode).toBe(true);
  expect(tv.state.tvState).toBe('waiting_pairing');
  // Still the same connection: the code came without a reconnect.
  expect(tv.server.connections()).toEqual([connection]);
});

test('the code that the server pushes is the one that stays on the screen', async () => {
  await tv.start();
  const { tvId, pairingCode } = tv.state;
  const pushed = tv.server.screens.issueCode(tvId).value;
  tv.server.send(tvId, { type: 'pairing_code_updated', data: { pairingCode: pushed } });
  await tv.pass(10_000);
  expect(pushed).not.toBe(pairingCode);
  expect(tv.state).toMatchObject({ pairingCode: pushed, pairingCodeMetadata: { code: pushed } });
  expect(tv.showsGoodCode).toBe(true);
});

test.each(['pairing_failed', 'pairing_expired', 'pairing_cancelled'])(
  'a paired screen that hears "%s" late plays on, unless the server refuses its login',
  async (type) => {
    await tv.start();
    await tv.pair();
    await tv.pass(60_000);
    const { tvId } = tv.state;
    tv.server.send(tvId, { type, data: { pairingId: 'an earlier one' } });
    // Longer than the 60 seconds between two looks of the pairing watch, so at least one falls
    // within it and can restore a login whose token and user id are still there.
    await tv.pass(90_000);
    expect(tv.state).toMatchObject({ authenticated: true, tvState: 'paired', error: null });

    // With both kinds of token refused, the login in doubt fails at its next use, and the screen
    // has to end up with a code.
    Object.assign(tv.server.conditions, { refusesAccessTokens: true, refusesRefreshTokens: true });
    tv.server.send(tvId, { type, data: { pairingId: 'this one' } });
    await tv.pass(120_000);
    expect(tv.state).toMatchObject({ authenticated: false, token: null });
    expect(tv.showsGoodCode).toBe(true);
  },
);
