import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { collectDeviceInfoForBackend } from '../device/deviceInfo';
import { ReauthManager } from './ReauthManager';
import type { SocketEnvelope } from './socketTypes';
import { TimerManager } from './TimerManager';

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 1) });
  vi.spyOn(Math, 'random').mockReturnValue(0);
});

afterEach(() => {
  vi.useRealTimers();
});

function setUp() {
  const screen = { isConnected: true, isAuthenticated: false, token: 'jwt' as string | null };
  const sent: { at: number; envelope: SocketEnvelope }[] = [];
  const start = Date.now();
  const onAuthExhausted = vi.fn();
  const timerManager = new TimerManager();
  const reauth = new ReauthManager({
    timerManager,
    isConnected: () => screen.isConnected,
    isAuthenticated: () => screen.isAuthenticated,
    getAuthInfo: () => ({ tvId: 'tv-1', token: screen.token, deviceInfo: collectDeviceInfoForBackend() }),
    sendMessage: (envelope) => sent.push({ at: (Date.now() - start) / 1000, envelope }) > 0,
    onAuthExhausted,
  });
  return { reauth, screen, sent, onAuthExhausted };
}

test('introduces the screen with growing pauses, and gives up after ten minutes', async () => {
  const { reauth, sent, onAuthExhausted } = setUp();
  reauth.onConnectionStable();
  await vi.advanceTimersByTimeAsync(668_000);
  expect(onAuthExhausted).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1000);

  expect(sent.map(({ at }) => at)).toEqual([0, 3, 9, 21, 45, 93, 189, 309, 429, 549, 669]);
  expect(sent[0]?.envelope).toMatchObject({
    type: 'authenticate',
    data: { token: 'jwt', tvId: 'tv-1', device_info: { platform: 'tv', features: {}, storage: {} } },
  });
  expect(onAuthExhausted.mock.calls).toEqual([['network_timeout']]);
  expect(reauth.getState()).toEqual({ attempts: 0, isActive: false });
});

test('answers requests that follow one another with one frame, until the connection is another', async () => {
  const { reauth, sent } = setUp();
  const request = async () => {
    reauth.requestReauthenticate('token_expired');
    await vi.advanceTimersByTimeAsync(0);
    return sent.length;
  };
  expect(await request()).toBe(1);
  expect(await request()).toBe(1);
  expect(reauth.getState()).toEqual({ attempts: 2, isActive: true });

  reauth.clear();
  reauth.resetCoalescing();
  expect(await request()).toBe(2);
});

test('does nothing when there is nothing to do, and stops when that comes to be', async () => {
  const { reauth, screen, sent } = setUp();
  screen.isAuthenticated = true;
  reauth.requestReauthenticate('reauth_required');
  reauth.onConnectionStable();
  expect(reauth.getState().isActive).toBe(false);

  screen.isAuthenticated = false;
  screen.token = null;
  reauth.requestReauthenticate('reauth_required');
  expect(reauth.getState().isActive).toBe(true);
  await vi.advanceTimersByTimeAsync(3000);
  expect(reauth.getState()).toEqual({ attempts: 0, isActive: false });

  screen.token = 'jwt';
  reauth.schedule();
  screen.isConnected = false;
  await vi.advanceTimersByTimeAsync(3000);
  expect(reauth.getState().isActive).toBe(false);
  expect(sent).toEqual([]);
});
