import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import type { Conditions } from '../../../../simulator/service/conditions';
import type { EventBatch } from '../../../services/queue/batchQueueService';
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
});

afterEach(() => {
  vi.useRealTimers();
});

const asked = (path: string) => tv.device.server.requests.filter(({ url }) => url.endsWith(path)).length;

test('the store knows how the connection stands, and a playing screen says at its return that it plays', async () => {
  await tv.pass(MINUTE);
  tv.loseNetwork();
  await tv.pass(5 * MINUTE);
  expect(tv.state).toMatchObject({ connected: false, tvState: 'playing' });
  expect(tv.state.reconnectAttempts).toBeGreaterThan(3);
  await tv.pass(30 * MINUTE);
  expect(tv.state.reconnectAttempts).toBeGreaterThan(20);
  const before = tv.heard('batch_events').length;
  tv.findNetwork();
  await tv.pass(2 * MINUTE);
  expect(tv.state).toMatchObject({ connected: true, reconnectAttempts: 0, tvState: 'playing' });
  const notices = tv.heard('batch_events').slice(before);
  expect(JSON.stringify(notices)).toContain('"operational_state":"PLAYING"');
});

test('after a restart in the night the server doesn’t take the screen for switched off', async () => {
  await tv.pass(MINUTE);
  void tv.state.prepareForReload();
  await tv.pass(5000);
  await tv.restart();
  await tv.pass(MINUTE);
  const told = tv.heard('batch_events').flatMap(({ data }) => (data as EventBatch).events);
  const statuses = told.filter(({ type }) => type === 'tv_status_notify').map(({ data }) => data['status']);
  expect(statuses.at(-1)).toBe('ONLINE');
});

test('a few words tell how the screen stands, and a forced reconnection leaves it one connection', async () => {
  const { useTVStore } = await import('../tvStore');
  const { getSystemStatus, forceReconnect } = await import('./getSystemStatus');
  const description = () => getSystemStatus(tv.state);
  await tv.pass(MINUTE);
  expect(description()).toMatchObject({
    connectionState: 'stable',
    canPlayMedia: true,
    requiresAction: null,
  });
  forceReconnect(useTVStore);
  expect(description()).toMatchObject({ canPlayMedia: false, requiresAction: 'Aguardando reconexão' });
  await tv.pass(4000);
  expect(description()).toMatchObject({ connectionState: 'connected', authenticationState: 'authenticated' });
  await tv.pass(MINUTE);
  expect(description().connectionState).toBe('stable');
  expect(tv.server.connections()).toHaveLength(1);
});

test('a server that is slow to learn who the screen is gets its profile after that', async () => {
  await tv.pass(MINUTE);
  const profiles = () => tv.heard('tv_device_sync').length;
  const before = profiles();
  tv.loseNetwork();
  await tv.pass(2 * HOUR);
  tv.server.conditions.delayMs = 6000;
  tv.findNetwork();
  await tv.restart();
  await tv.pass(MINUTE);
  expect(profiles()).toBe(before + 1);
});

test.each([
  ['', MINUTE, 0],
  [', also when its token must be renewed first', 2 * HOUR, 6000],
])(
  'what was held while the screen was offline goes out after its "authenticate"%s',
  async (_, ms, delayMs) => {
    tv.loseNetwork();
    await tv.pass(ms);
    const { batchQueueService } = await import('../../../services/queue/batchQueueService');
    await batchQueueService.enqueue('tv_status', { note: 'held' });
    const before = tv.server.notebook.notes.length;
    tv.server.conditions.delayMs = delayMs;
    tv.findNetwork();
    tv.state.immediateReconnect();
    await tv.pass(2 * MINUTE);
    const types = tv.server.notebook.notes
      .slice(before)
      .filter(({ direction }) => direction === 'received')
      .map(({ message }) => message.type);
    expect(types).toContain('authenticate');
    expect(types.indexOf('batch_events')).toBeGreaterThan(types.indexOf('authenticate'));
  },
);

test('a connection that ends while the screen still gets ready leaves it disconnected', async () => {
  // The next attempt comes late by chance. Else a report could be quicker, and have the token renewed before.
  const chance = vi.spyOn(Math, 'random').mockReturnValue(0.9);
  tv.loseNetwork();
  await tv.pass(2 * HOUR);
  // Its token must be renewed first.
  tv.server.conditions.delayMs = 5000;
  const authentications = tv.heard('authenticate').length;
  tv.findNetwork();
  while (!tv.state.connected) await vi.advanceTimersToNextTimerAsync();
  chance.mockRestore();
  tv.loseNetwork();
  await tv.pass(10_000);
  expect(tv.state.connected).toBe(false);
  expect(tv.heard('authenticate')).toHaveLength(authentications);
});

test.each<[string, Partial<Conditions>, 'renewed' | 'kept']>([
  ['renews its token', {}, 'renewed'],
  ['keeps its login when the server has trouble of its own', { failWith: 503 }, 'kept'],
  ['is known by its device when its login is refused', { refusesRefreshTokens: true }, 'renewed'],
])('a screen whose token expired while it was offline %s', async (_, conditions, outcome) => {
  const { token, tvId } = tv.state;
  tv.loseNetwork();
  await tv.pass(2 * HOUR);
  Object.assign(tv.server.conditions, conditions);
  tv.findNetwork();
  await tv.pass(2 * MINUTE);

  expect(tv.state).toMatchObject({ connected: true, tvId, authenticated: true });
  if (outcome === 'kept') expect(tv.state.token).toBe(token);
  if (outcome !== 'renewed') return;
  expect(tv.state.token).not.toBe(token);
  expect(tv.server.connections()[0]?.isAuthenticated).toBe(true);
});

test('a screen that was removed from its account while it was offline learns it at its return', async () => {
  tv.loseNetwork();
  await tv.pass(HOUR / 2);
  tv.server.remove(tv.state.tvId);
  tv.findNetwork();
  await tv.pass(3 * MINUTE);
  expect(tv.state).toMatchObject({ connected: true, authenticated: false, token: null, medias: [] });
  expect(tv.showsGoodCode).toBe(true);
});

test('a token that the server takes for expired is renewed, whatever the screen’s own clock says', async () => {
  const { tvId, token } = tv.state;
  tv.server.expireAccessToken(tvId);
  await tv.pass(3 * MINUTE);
  expect(tv.state.token).not.toBe(token);
  expect(tv.server.connections()[0]?.isAuthenticated).toBe(true);
  expect(asked('/refresh-token')).toBe(1);
});

test('a server that can’t renew a token is not asked with every message, and a portal’s page ends no login', async () => {
  tv.server.conditions.failWith = 503;
  await tv.pass(2 * HOUR);
  expect(asked('/refresh-token')).toBeLessThan(150);
  tv.server.conditions.failWith = null;
  await tv.pass(2 * MINUTE);
  expect(tv.server.screens.identify(tv.state.token ?? '').kind).toBe('accepted');

  tv.device.server.answer(/^https:/, { status: 403, body: '<html>Login do shopping</html>' });
  await tv.pass(2 * HOUR);
  expect(tv.state).toMatchObject({ authenticated: true, error: null });
});

test('a reconnection for the same reason is made once in its cool-down, and a live connection is only ended by force', async () => {
  const connect = vi.spyOn(tv.server, 'connect');
  const ask = async (reason: string, options = {}) => {
    tv.state.requestReconnect(reason, options);
    await tv.pass(2000);
    return connect.mock.calls.length;
  };
  expect(await ask('a')).toBe(0);
  expect(await ask('b', { forceDisconnect: true })).toBe(1);
  vi.setSystemTime(Date.now() + HOUR);
  expect(await ask('b', { forceDisconnect: true })).toBe(1);
  expect(await ask('c', { forceDisconnect: true })).toBe(2);
  expect(tv.state.connected).toBe(true);
});
