import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { Television } from '../testing/Television';

const MINUTE = 60_000;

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

test('a dashboard that watches gets every status at once, until ten minutes after its last word', async () => {
  const { tvId } = tv.state;
  const report = async () => {
    const before = tv.heard('tv_status_notify').length;
    tv.state._webSocketService?.sendStatusNotification('ONLINE', 'test');
    await tv.pass(0);
    return tv.heard('tv_status_notify').length - before;
  };
  expect(await report()).toBe(0);
  tv.server.send(tvId, { type: 'start_streaming' });
  await tv.pass(6 * MINUTE);
  tv.server.send(tvId, { type: 'start_streaming' });
  await tv.pass(9 * MINUTE);
  expect(await report()).toBe(1);
  await tv.pass(MINUTE);
  expect(await report()).toBe(0);

  tv.server.send(tvId, { type: 'start_streaming' });
  await tv.pass(1000);
  expect(await report()).toBe(1);
  await tv.restart();
  expect(await report()).toBe(0);
});

test('a live log ends when the server refuses its lines, which would lead to others', async () => {
  tv.server.conditions.refusesAccessTokens = true;
  tv.server.drop();
  await tv.pass(MINUTE);
  const data = { sessionId: 's1', adminConnectionId: 'a1' };
  tv.server.connections()[0]?.send({ type: 'log_stream_start', data });
  await tv.pass(10 * MINUTE);
  const lines = ['tv_log_buffer', 'tv_log_batch'].flatMap((type) => tv.heard(type));
  expect(lines).not.toEqual([]);
  expect(lines.length).toBeLessThan(5);
});

test('an error of the server is no reason for a paired screen to stop', async () => {
  tv.server.send(tv.state.tvId, { type: 'error', data: { error: 'quota' } });
  await tv.pass(0);
  expect(tv.state).toMatchObject({ authenticated: true, error: 'quota' });
  expect(tv.state.tvState).not.toBe('error');
});

test('a token that expires while the screen is connected is renewed', async () => {
  const { tvId, token } = tv.state;
  await tv.pass(59 * MINUTE);
  expect(tv.state.token).toBe(token);
  await tv.pass(5 * MINUTE);
  expect(tv.state.token).not.toBe(token);
  expect(tv.state).toMatchObject({ authenticated: true, tvId });
  expect(Date.parse(tv.state.expiresAt ?? '')).toBeGreaterThan(Date.now());
});
