import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { HealthConnectivityTracker } from './healthConnectivityTracker';

beforeEach(() => void vi.useFakeTimers({ now: 0 }));
afterEach(() => void vi.useRealTimers());

function start() {
  const reports: object[] = [];
  const tracker = new HealthConnectivityTracker({ enqueue: (event) => void reports.push(event) });
  return { tracker, reports };
}

test('an outage is reported once it lasts, with its length by a clock that the network can’t correct', () => {
  const { tracker, reports } = start();
  tracker.setInternetReachable(false);
  vi.advanceTimersByTime(14_999);
  tracker.setInternetReachable(true);
  expect(reports).toEqual([]);

  tracker.setServerConnected(false);
  tracker.setInternetReachable(false);
  vi.advanceTimersByTime(60_000);
  vi.setSystemTime(Date.UTC(2026, 0, 5));
  tracker.setInternetReachable(true);
  tracker.setServerConnected(true);
  expect(reports).toEqual([{ eventType: 'internet_down' }, { eventType: 'internet_up', durationSec: 60 }]);
});

test('a server that is gone while the internet is there, and one that comes and goes', () => {
  const { tracker, reports } = start();
  tracker.setServerConnected(false);
  vi.advanceTimersByTime(30_000);
  tracker.setServerConnected(true);
  for (let flap = 0; flap < 5; flap++) {
    tracker.setServerConnected(false);
    vi.advanceTimersByTime(1000);
    tracker.setServerConnected(true);
  }
  expect(reports).toEqual([
    { eventType: 'server_disconnected', detail: 'internet_up' },
    { eventType: 'server_reconnected', durationSec: 30 },
    { eventType: 'server_disconnected', detail: 'flapping:4/120s' },
  ]);
});
