import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { AuthenticationService } from './AuthenticationService';
import type { SocketEnvelope } from './socketTypes';

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 1) });
});

afterEach(() => {
  vi.useRealTimers();
});

function setUp() {
  const sent: SocketEnvelope[] = [];
  const service = new AuthenticationService({
    sendMessage: (envelope) => sent.push(envelope) > 0,
    isConnectedWs: () => true,
  });
  return { service, sent };
}

test('answers the last of several heartbeats, and none soon after', () => {
  const { service, sent } = setUp();
  service.respondToHeartbeat('first');
  vi.advanceTimersByTime(30);
  service.respondToHeartbeat('second');
  vi.advanceTimersByTime(150);
  service.respondToHeartbeat('too soon');
  vi.advanceTimersByTime(100);
  expect(sent).toEqual([
    {
      type: 'heartbeat_response',
      timestamp: '2026-01-01T00:00:00.080Z',
      connection_id: 'second',
      data: { status: 'alive', client_time: '2026-01-01T00:00:00.080Z' },
    },
  ]);

  service.respondToHeartbeat();
  vi.advanceTimersByTime(50);
  expect(sent[1]).not.toHaveProperty('connection_id');
});

test('registers the screen, and only knows its id after the cleanup', async () => {
  const { service, sent } = setUp();
  const { tvId } = await service.registerTV({ model: 'X' });
  expect(sent).toMatchObject([{ type: 'tv_register', data: { tv_id: tvId, device_info: { model: 'X' } } }]);

  service.respondToHeartbeat();
  service.cleanup();
  expect(service.isReady()).toBe(false);
  expect(vi.getTimerCount()).toBe(0);
  expect(await service.registerTV({})).toEqual({ tvId });
  expect(sent).toHaveLength(1);
});
