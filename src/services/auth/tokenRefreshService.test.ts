import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { createMemoryDevice, type MemoryDevice } from '../../platform/memory';
import type { AuthRecord } from '../persistenceService';
import type { TokenRefreshOutcome } from './tokenLifecycle';
import { refreshWindowOf, TokenRefreshService } from './tokenRefreshService';
import { TokenRefreshServiceLifecycle } from './tokenRefreshServiceLifecycle';

const HOUR = 3_600_000;
const DAY = 24 * HOUR;
const FAILED: TokenRefreshOutcome = { kind: 'failed', reason: 'network' };

let device: MemoryDevice;
let record: AuthRecord;
let outcome: TokenRefreshOutcome;
let service: TokenRefreshService;
const forceRefreshNow = vi.fn(async () => outcome);

/** As if the login's last token expired after this time. */
const expireIn = (ms: number) => (record.refreshExpiresAt = new Date(Date.now() + ms).toISOString());

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 1) });
  forceRefreshNow.mockClear();
  device = createMemoryDevice();
  record = {
    token: 'access',
    refreshToken: 'refresh',
    userId: 'user-1',
    authenticatedAt: '2025-12-01T00:00:00.000Z',
    expiresAt: '2025-12-31T00:00:00.000Z',
  };
  outcome = FAILED;
  service = new TokenRefreshService({ forceRefreshNow }, { getAuthData: async () => record }, device.network);
});

afterEach(() => {
  vi.useRealTimers();
});

test('knows the windows before expiry', () => {
  const days = [8, 7, 5, 3, 2.5, 1, 0.5, 0, -1, NaN];
  expect(days.map((each) => refreshWindowOf(each * DAY))).toEqual([
    null,
    '7d',
    '7d',
    '3d',
    '3d',
    '1d',
    '1d',
    null,
    null,
    null,
  ]);
});

test('tries three times in each window, and anew after a success', async () => {
  const check = async (times: number) => {
    forceRefreshNow.mockClear();
    for (let i = 0; i < times; i++) await service.checkAndRefreshToken();
    return forceRefreshNow.mock.calls.length;
  };
  expireIn(5 * DAY);
  expect(await check(5)).toBe(3);
  expireIn(2 * DAY);
  expect(await check(2)).toBe(2);

  outcome = { kind: 'refreshed', token: 'a', refreshToken: 'r', expiresAt: '', userId: 'u', tvId: 't' };
  expect(await check(1)).toBe(1);
  outcome = FAILED;
  expireIn(5 * DAY);
  expect(await check(5)).toBe(3);
});

test('checks at start, every six hours and when the network returns, while somebody holds it', async () => {
  const lifecycle = new TokenRefreshServiceLifecycle(service, device.network);
  const callsAfter = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms);
    return forceRefreshNow.mock.calls.length;
  };
  expireIn(6.5 * DAY);
  device.network.change({ isConnected: false });
  const releases = [lifecycle.registerConsumer(), lifecycle.registerConsumer()];

  // Offline checks are no attempts: all three are left when the network is back.
  expect(await callsAfter(4 * 6 * HOUR)).toBe(0);
  device.network.change({ isConnected: true });
  expect(await callsAfter(0)).toBe(1);
  device.network.change({ isConnected: true });
  expect(await callsAfter(0)).toBe(1);
  expect(await callsAfter(6 * HOUR)).toBe(2);

  releases[0]?.();
  expect(await callsAfter(6 * HOUR)).toBe(3);
  releases[1]?.();
  expect(vi.getTimerCount()).toBe(0);

  const release = lifecycle.registerConsumer();
  expect(await callsAfter(0)).toBe(3);
  lifecycle.stopManagerForOTA();
  release();
  expect(vi.getTimerCount()).toBe(0);
  await service.checkAndRefreshToken();
  expect(await callsAfter(0)).toBe(4);
});
