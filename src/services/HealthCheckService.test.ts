/*
 * Checks how the health service grades a connection by its failures in a row and the age of the
 * last answer, and how it sends heartbeats and remembers batches. Timers are faked, and
 * sendMessage returns accepts, so a test can refuse frames by switching that variable.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { HealthCheckService } from './HealthCheckService';

const MINUTE_MS = 60_000;

let health: HealthCheckService;
let accepts: boolean;
const sendMessage = vi.fn((_frame: unknown) => accepts);

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 1) });
  accepts = true;
  sendMessage.mockClear();
  health = new HealthCheckService();
  health.setWebSocketService({ sendMessage });
});

afterEach(() => {
  vi.useRealTimers();
});

test.each([
  { failures: 0, ageS: 59, grade: 'excellent' },
  { failures: 0, ageS: 65, grade: 'good' },
  { failures: 1, ageS: 70, grade: 'good' },
  { failures: 1, ageS: 100, grade: 'poor' },
  { failures: 2, ageS: 10, grade: 'poor' },
  { failures: 3, ageS: 10, grade: 'unstable' },
  { failures: 0, ageS: 150, grade: 'unstable' },
])('$failures failures and an answer $ageS s ago are $grade', ({ failures, ageS, grade }) => {
  health.onWebSocketConnected();
  vi.advanceTimersByTime(ageS * 1000);
  // The age counts from connecting. Acknowledging a batch that was not queued must not renew it,
  // or the row with 150 s would not be unstable.
  health.onBatchAcknowledged('unknown');
  for (let i = 0; i < failures; i += 1) health.onWebSocketError({ type: 'error' });
  expect(health.getConnectionQuality()).toBe(grade);
  // Health goes by failures alone: in the last row the grade is unstable, yet isHealthy is true.
  expect(health.getHealthStatus().isHealthy).toBe(failures < 3);
});

test('beats while it is connected, and a beat that is not taken counts as a failure', () => {
  const idle = {
    isHealthy: false,
    connectionQuality: 'excellent',
    consecutiveFailures: 0,
    lastHeartbeatAck: null,
    queuedBatches: 0,
  };
  expect(health.getHealthStatus()).toEqual(idle);
  health.onWebSocketConnected();
  health.addToBatchQueue('b', {});
  vi.advanceTimersByTime(30_000);
  expect(sendMessage.mock.calls).toEqual([
    [
      {
        type: 'health_heartbeat',
        timestamp: '2026-01-01T00:00:30.000Z',
        data: { quality: 'excellent', consecutiveFailures: 0, queuedBatches: 1 },
      },
    ],
  ]);
  accepts = false;
  // The beats at 60 and 90 s are refused, which makes two failures.
  vi.advanceTimersByTime(MINUTE_MS);
  expect(health.getHealthStatus()).toMatchObject({ connectionQuality: 'poor', consecutiveFailures: 2 });
  health.onHeartbeatAcknowledged();
  expect(health.getHealthStatus()).toMatchObject({
    connectionQuality: 'excellent',
    lastHeartbeatAck: Date.now(),
  });

  // Back to the state before connecting, the last acknowledgement included, and with no timer left
  // running.
  health.prepareForOTAReload();
  expect(health.getHealthStatus()).toEqual(idle);
  expect(vi.getTimerCount()).toBe(0);
});

test('remembers a hundred sent batches for two minutes at most', () => {
  health.onWebSocketConnected();
  for (let i = 0; i <= 100; i += 1) health.addToBatchQueue(`b${i}`, {});
  // Of 101 batches ten are dropped, which leaves 91. The newest is kept: acknowledging b100 brings
  // the count to 90.
  expect(health.getHealthStatus().queuedBatches).toBe(91);
  health.onBatchAcknowledged('b100');
  vi.advanceTimersByTime(2 * MINUTE_MS);
  expect(health.getHealthStatus().queuedBatches).toBe(90);
  health.addToBatchQueue('late', {});
  // At 120 s the old batches were still held; at 150 s they are gone and just the late one
  // remains.
  vi.advanceTimersByTime(MINUTE_MS / 2);
  expect(health.getHealthStatus().queuedBatches).toBe(1);
});
