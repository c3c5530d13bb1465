import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { HeartbeatManager } from './HeartbeatManager';
import { HeartbeatTracker } from './HeartbeatTracker';
import { linkedScreen } from '../testing/linkedScreen';

const storage = { totalSpace: 100, freeSpace: 25, usedSpace: 75, usedPercentage: 75 };

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 1) });
  vi.spyOn(Math, 'random').mockReturnValue(0.5);
});

afterEach(() => {
  vi.useRealTimers();
});

function setUp() {
  const { screen, link, sent, timers } = linkedScreen();
  const replaceConnection = vi.fn(() => {
    link.isConnected = false;
  });
  const heartbeat = new HeartbeatManager(link, screen, timers, replaceConnection, async () => storage);
  const count = (type: string) => sent.filter((envelope) => envelope.type === type).length;
  return { heartbeat, screen, link, sent, count, replaceConnection };
}

test('beats at once, after a share of the 20 s and then after all of them; says who the screen is and what it does', async () => {
  const { heartbeat, sent, count } = setUp();
  heartbeat.start();
  await vi.advanceTimersByTimeAsync(0);
  const ts = '2026-01-01T00:00:00.000Z';
  expect(sent).toEqual([
    {
      type: 'heartbeat',
      data: {
        ts,
        token: 'jwt',
        tvId: 'tv-1',
        operational_state: 'PLAYING',
        current_mediaId: 'm1',
        is_playing: true,
      },
      timestamp: ts,
      requestId: expect.stringMatching(/^hb_1767225600000_[0-9a-z]{4}$/) as unknown,
    },
    {
      type: 'storage_update',
      data: { total_space: 100, used_space: 75, free_space: 25, used_percentage: 75 },
      timestamp: ts,
    },
  ]);

  heartbeat.stop();
  heartbeat.start();
  await vi.advanceTimersByTimeAsync(9_999);
  expect(count('heartbeat')).toBe(2);
  await vi.advanceTimersByTimeAsync(40_001);
  expect(count('heartbeat')).toBe(5);
  heartbeat.stop();
  await vi.advanceTimersByTimeAsync(200_000);
  expect(count('heartbeat')).toBe(5);
  expect(vi.getTimerCount()).toBe(0);
});

test('reports the storage every 300 s, never for an unpaired screen nor after the connection has gone', async () => {
  const { heartbeat, screen, link, sent, count } = setUp();
  screen.token = null;
  screen.isAuthenticated = false;
  heartbeat.sendHeartbeat();
  await vi.advanceTimersByTimeAsync(0);
  expect(sent).toHaveLength(1);
  expect(sent[0]?.data).not.toHaveProperty('tvId');

  screen.token = 'jwt';
  screen.isAuthenticated = true;
  heartbeat.sendStorageUpdate();
  link.isConnected = false;
  await vi.advanceTimersByTimeAsync(0);
  link.isConnected = true;
  await vi.advanceTimersByTimeAsync(299_999);
  heartbeat.sendStorageUpdate();
  await vi.advanceTimersByTimeAsync(1);
  expect(count('storage_update')).toBe(0);
  heartbeat.sendStorageUpdate();
  await vi.advanceTimersByTimeAsync(0);
  expect(count('storage_update')).toBe(1);
});

test('answers every ping, and a burst of requests once in 5 s', () => {
  const { heartbeat, count } = setUp();
  for (let i = 0; i < 3; i += 1) {
    heartbeat.handleSystemHeartbeat({ type: 'HEARTBEAT_REQUEST' });
    heartbeat.handleSystemHeartbeat({ type: 'ping' });
    vi.advanceTimersByTime(1000);
  }
  expect(count('heartbeat_response')).toBe(1);
  expect(count('pong')).toBe(3);
  vi.setSystemTime(0);
  vi.advanceTimersByTime(2000);
  heartbeat.handleSystemHeartbeat({ type: 'heartbeat_request' });
  expect(count('heartbeat_response')).toBe(2);
});

test('ends a connection on which it hears nothing for more than 90 s, the first word included', () => {
  const { heartbeat, link, replaceConnection } = setUp();
  heartbeat.start();
  vi.advanceTimersByTime(60_000);
  vi.setSystemTime(0);
  vi.advanceTimersByTime(30_000);
  expect(replaceConnection).not.toHaveBeenCalled();
  vi.advanceTimersByTime(30_000);
  expect(replaceConnection).toHaveBeenCalledOnce();

  // The next one gets its own 90 s.
  link.isConnected = true;
  heartbeat.start();
  vi.advanceTimersByTime(60_000);
  heartbeat.markServerActivity();
  vi.advanceTimersByTime(90_000);
  expect(replaceConnection).toHaveBeenCalledOnce();
  vi.advanceTimersByTime(30_000);
  expect(replaceConnection).toHaveBeenCalledTimes(2);
});

test('ends a connection that refuses a heartbeat', () => {
  const { heartbeat, link, replaceConnection } = setUp();
  link.accepts = false;
  heartbeat.start();
  expect(replaceConnection).toHaveBeenCalledOnce();
});

test('the watchdog makes up for a heartbeat that starved timers have held back', () => {
  const { heartbeat, count } = setUp();
  heartbeat.startWatchdog();
  heartbeat.sendHeartbeat();
  vi.advanceTimersByTime(30_000);
  expect(count('heartbeat')).toBe(1);
  vi.advanceTimersByTime(30_000);
  expect(count('heartbeat')).toBe(2);
});

test('the tracker knows each heartbeat’s reply once, and only the newest 21 heartbeats', () => {
  const tracker = new HeartbeatTracker();
  tracker.registerSent('first');
  vi.advanceTimersByTime(150);
  expect(tracker.resolveResponse('first')).toBe(150);
  expect(tracker.resolveResponse('first')).toBeNull();
  expect(tracker.resolveResponse(undefined)).toBeNull();

  for (let i = 0; i < 30; i += 1) tracker.registerSent(`id${i}`);
  expect(tracker.pendingCount).toBe(21);
  expect(tracker.resolveResponse('id8')).toBeNull();
  expect(tracker.resolveResponse('id9')).toBe(0);
  vi.advanceTimersByTime(30_001);
  tracker.registerSent('late');
  expect(tracker.pendingCount).toBe(1);
});
