import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { collectDeviceInfoForBackend } from '../../device/deviceInfo';
import { HeartbeatManager } from './HeartbeatManager';
import { HeartbeatTracker } from './HeartbeatTracker';
import type { SocketEnvelope } from '../socketTypes';
import { TimerManager } from '../TimerManager';

const storage = { totalSpace: 100, freeSpace: 25, usedSpace: 75, usedPercentage: 75 };

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 1) });
});

afterEach(() => {
  vi.useRealTimers();
});

function setUp() {
  const sent: SocketEnvelope[] = [];
  const screen = { isConnected: true, token: 'jwt' as string | null, accepts: true };
  const closeSocket = vi.fn(() => {
    screen.isConnected = false;
  });
  const heartbeat = new HeartbeatManager(
    {
      timerManager: new TimerManager(),
      isConnected: () => screen.isConnected,
      isAuthenticated: () => screen.token !== null,
      getConnId: () => '1-0',
      getAuthInfo: () => ({ tvId: 'tv-1', token: screen.token, deviceInfo: collectDeviceInfoForBackend() }),
      getTVState: () => ({ operationalState: 'PLAYING', currentMediaId: 'm1', isPlaying: true }),
      sendMessage: (envelope) => {
        if (screen.accepts) sent.push(envelope);
        return screen.accepts;
      },
      closeSocket,
    },
    async () => storage,
  );
  const count = (type: string) => sent.filter((envelope) => envelope.type === type).length;
  return { heartbeat, screen, sent, count, closeSocket };
}

test('beats at once and every 20 s, says who the screen is and what it does', async () => {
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
  await vi.advanceTimersByTimeAsync(59_999);
  expect(count('heartbeat')).toBe(4);
  heartbeat.stop();
  await vi.advanceTimersByTimeAsync(200_000);
  expect(count('heartbeat')).toBe(4);
  expect(vi.getTimerCount()).toBe(0);
});

test('reports the storage every 300 s, never for an unpaired screen nor after the connection has gone', async () => {
  const { heartbeat, screen, sent, count } = setUp();
  screen.token = null;
  heartbeat.sendHeartbeat();
  await vi.advanceTimersByTimeAsync(0);
  expect(sent).toHaveLength(1);
  expect(sent[0]?.data).not.toHaveProperty('tvId');

  screen.token = 'jwt';
  heartbeat.sendStorageUpdate();
  screen.isConnected = false;
  await vi.advanceTimersByTimeAsync(0);
  screen.isConnected = true;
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
  expect(heartbeat.lastServerActivityAt).toBe(Date.now() - 1000);
  vi.advanceTimersByTime(2000);
  heartbeat.handleSystemHeartbeat({ type: 'heartbeat_request' });
  expect(count('heartbeat_response')).toBe(2);

  vi.setSystemTime(Date.now() - 86_400_000);
  heartbeat.handleSystemHeartbeat({ type: 'heartbeat_request' });
  expect(count('heartbeat_response')).toBe(3);
});

test('ends a connection whose server has been silent for more than 90 s', () => {
  const { heartbeat, closeSocket } = setUp();
  heartbeat.start();
  vi.advanceTimersByTime(300_000);
  expect(closeSocket).not.toHaveBeenCalled();
  heartbeat.markServerActivity();
  vi.advanceTimersByTime(90_000);
  expect(closeSocket).not.toHaveBeenCalled();
  vi.advanceTimersByTime(30_000);
  expect(closeSocket).toHaveBeenCalledOnce();
});

test('ends a connection that refuses a heartbeat', () => {
  const { heartbeat, screen, closeSocket } = setUp();
  screen.accepts = false;
  heartbeat.start();
  expect(closeSocket).toHaveBeenCalledOnce();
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
  tracker.registerSent('first', 1000);
  expect(tracker.resolveResponse('first', 1150)).toBe(150);
  expect(tracker.resolveResponse('first', 1200)).toBeNull();
  expect(tracker.resolveResponse(undefined, 1200)).toBeNull();

  for (let i = 0; i < 30; i += 1) tracker.registerSent(`id${i}`, 2000 + i);
  expect(tracker.pendingCount).toBe(21);
  expect(tracker.resolveResponse('id8', 3000)).toBeNull();
  expect(tracker.resolveResponse('id9', 3000)).toBe(991);
  tracker.registerSent('late', 32_030);
  expect(tracker.pendingCount).toBe(1);
});
