import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { ReauthManager } from './ReauthManager';
import { linkedScreen } from './testing/linkedScreen';

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 1) });
  vi.spyOn(Math, 'random').mockReturnValue(0);
});

afterEach(() => {
  vi.useRealTimers();
});

function setUp({ isAuthenticated = false } = {}) {
  const { screen, link, sent, timers } = linkedScreen();
  screen.isAuthenticated = isAuthenticated;
  const onAuthExhausted = vi.fn();
  const reauth = new ReauthManager(link, screen, timers, onAuthExhausted);
  return { reauth, screen, link, sent, onAuthExhausted };
}

test('introduces the screen with growing pauses, and gives up after ten minutes, whatever the date does', async () => {
  const { reauth, sent, onAuthExhausted } = setUp();
  const start = performance.now();
  const sentAt: number[] = [];
  vi.spyOn(sent, 'push').mockImplementation(() =>
    sentAt.push(Math.round((performance.now() - start) / 1000)),
  );
  reauth.onConnectionStable();
  await vi.advanceTimersByTimeAsync(100_000);
  vi.setSystemTime(0);
  await vi.advanceTimersByTimeAsync(568_000);
  expect(onAuthExhausted).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1000);

  expect(sentAt).toEqual([0, 3, 9, 21, 45, 93, 189, 309, 429, 549, 669]);
  expect(onAuthExhausted.mock.calls).toEqual([['network_timeout']]);
  expect(reauth.getState()).toEqual({ attempts: 0, isActive: false });
});

test('a server that asks gets an introduction at most once in 30 s, also from a screen that counts as authenticated', async () => {
  const { reauth, screen, sent } = setUp({ isAuthenticated: true });
  const ask = () => reauth.requestReauthenticate('connection_not_authenticated');
  expect(await ask()).toBe(true);
  expect(sent).toMatchObject([
    {
      type: 'authenticate',
      data: { token: 'jwt', tvId: 'tv-1', device_info: { platform: 'tv', features: {}, storage: {} } },
    },
  ]);
  vi.setSystemTime(0);
  await vi.advanceTimersByTimeAsync(29_000);
  expect(await ask()).toBe(false);
  await vi.advanceTimersByTimeAsync(1000);
  expect(await ask()).toBe(true);
  expect(reauth.getState().isActive).toBe(false);

  screen.token = 'renewed';
  expect(await ask()).toBe(true);
  reauth.onDisconnect();
  expect(await ask()).toBe(true);
  expect(sent).toHaveLength(4);
});

test('sends the token that the screen holds once everything is collected, and none that it has lost', async () => {
  const { reauth, screen, sent } = setUp();
  const first = reauth.sendAuthenticateFrame('test');
  screen.token = 'renewed';
  expect(await first).toBe(true);
  expect(sent).toMatchObject([{ data: { token: 'renewed' } }]);
  const second = reauth.sendAuthenticateFrame('test');
  screen.token = null;
  expect(await second).toBe(false);
  expect(sent).toHaveLength(1);
});

test('stops when there is nothing left to do', async () => {
  const { reauth, screen, link, sent } = setUp();
  screen.token = null;
  expect(await reauth.requestReauthenticate('reauth_required')).toBe(false);
  expect(reauth.getState().isActive).toBe(true);
  await vi.advanceTimersByTimeAsync(3000);
  expect(reauth.getState()).toEqual({ attempts: 0, isActive: false });

  link.isConnected = false;
  screen.token = 'jwt';
  expect(await reauth.requestReauthenticate('reauth_required')).toBe(false);
  expect(reauth.getState().isActive).toBe(false);
  expect(sent).toEqual([]);
});
