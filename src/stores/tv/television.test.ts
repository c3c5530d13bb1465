import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { Television } from './testing/Television';

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5, 12) });
});

afterEach(() => {
  vi.useRealTimers();
});

test('a new screen shows a code, is paired by it, and stays so after a restart', async () => {
  const tv = new Television();
  await tv.start();
  expect(tv.state).toMatchObject({ connected: true, authenticated: false, tvState: 'waiting_pairing' });
  expect(tv.state.pairingCode).toMatch(/^\d{6}$/);

  await tv.pair();
  expect(tv.state).toMatchObject({ authenticated: true, pairingCode: '' });

  const { tvId } = tv.state;
  await tv.restart();
  expect(tv.state).toMatchObject({ connected: true, authenticated: true, tvId });
  expect(tv.server.connections(tvId)[0]?.isAuthenticated).toBe(true);
});

test('a screen removed on the dashboard forgets its account for good and shows a new code', async () => {
  const tv = new Television();
  await tv.start();
  await tv.pair();
  const { tvId, token, userId } = tv.state;
  tv.state._webSocketService?.sendStatusNotification('ONLINE', 'still-held');
  await tv.pass(2000);
  tv.device.files.put('file:///data/documents/pair_code.txt', 'code-of-an-old-version');
  const traces = [tvId, token, userId, 'refreshToken', 'still-held', 'code-of-an-old-version'].map(String);
  expect(traces.filter((trace) => !tv.memory.includes(trace))).toEqual([]);

  tv.server.remove(tvId);
  await tv.pass(30_000);
  expect(tv.state).toMatchObject({ connected: true, tvState: 'waiting_pairing', removalInProgress: false });
  expect(tv.state).toMatchObject({ authenticated: false, token: null, userId: null, medias: [] });
  expect(tv.showsGoodCode).toBe(true);
  tv.state.nextMedia();
  expect(tv.state.currentMediaIndex).toBe(0);
  expect(traces.filter((trace) => tv.memory.includes(trace))).toEqual([]);

  await tv.restart();
  expect(tv.state).toMatchObject({ connected: true, authenticated: false, tvState: 'waiting_pairing' });
  expect(tv.state.tvId).not.toBe(tvId);
  expect(tv.showsGoodCode).toBe(true);
});
