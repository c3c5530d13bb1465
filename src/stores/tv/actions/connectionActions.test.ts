/*
 * Checks when connect and requestReconnect act and when they hold back, using a real
 * WebSocketService over sockets in memory. The tests put flags into the store beforehand, call an
 * action, and judge it by the sockets opened or by reconnectAttempts. Time is moved in two ways:
 * setSystemTime changes the date without running timers, which suits the cool-downs, while
 * advanceTimersByTimeAsync also fires the delayed work.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { createMemoryDevice } from '../../../platform/memory';
import { WebSocketService } from '../../../services/websocket/WebSocketService';
import type { ReconnectOptions, TVStoreState } from '../state';
import { createTVStore } from '../tvStore';

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5) });
});

afterEach(() => {
  vi.useRealTimers();
});

function setUp(state: Partial<TVStoreState> = {}) {
  const { sockets } = createMemoryDevice();
  const gate = { shouldConnectToBackend: () => true, getAppMode: () => 'account' };
  const service = new WebSocketService('wss://server/ws', gate, { openSocket: sockets.open });
  const store = createTVStore();
  // The given state is spread last, so a test can replace even the service, for instance with
  // null.
  store.setState({ _webSocketService: service, ...state });
  // The state is a snapshot: its actions still work on the store, but its values grow old, so the
  // expectations call getState again.
  return { store, service, sockets, tv: store.getState() };
}

// Running and recording are separate: a connected screen notes the reason without reconnecting,
// while one that is connecting does neither unless the request is immediate.
test.each<[string, Partial<TVStoreState>, ReconnectOptions, { runs: boolean; isRecorded: boolean }]>([
  ['an idle screen', {}, {}, { runs: true, isRecorded: true }],
  ['a connected one', { connected: true }, {}, { runs: false, isRecorded: true }],
  [
    'a connected one, by force',
    { connected: true },
    { forceDisconnect: true },
    { runs: true, isRecorded: true },
  ],
  ['one that is connecting', { _isConnecting: true }, {}, { runs: false, isRecorded: false }],
  ['the same, at once', { _isConnecting: true }, { immediate: true }, { runs: true, isRecorded: true }],
])('a reconnection is asked of %s', (_, state, options, { runs, isRecorded }) => {
  const { store, tv } = setUp(state);
  tv.requestReconnect('a reason', options);
  expect(store.getState().reconnectAttempts).toBe(runs ? 1 : 0);
  expect(store.getState()._lastReconnectReason).toBe(isRecorded ? 'a reason' : null);
});

test('the same reason is heard once in its cool-down, another one at any time', () => {
  const { store, sockets, tv } = setUp();
  const ask = (reason: string) => {
    tv.requestReconnect(reason);
    // Ends the socket abnormally (1006), so that the next request isn't held back by a connection
    // that is still open.
    sockets.newest.end(1006);
    return store.getState().reconnectAttempts;
  };
  expect(ask('network')).toBe(1);
  vi.setSystemTime(Date.now() + 3000);
  // Three seconds later the same reason is still in its cool-down, so the count stays at 1.
  expect(ask('network')).toBe(1);
  expect(ask('watchdog')).toBe(2);
  vi.setSystemTime(Date.now() + 4000);
  // Four seconds are enough for the same reason to be heard again.
  expect(ask('watchdog')).toBe(3);
  // With the clock set back an hour, the last request seems to lie in the future; that must not
  // silence the reason until the clock has caught up.
  vi.setSystemTime(Date.now() - 3_600_000);
  expect(ask('watchdog')).toBe(4);
});

test.each([
  [{ immediate: false }, 1000],
  [{ immediate: true }, 250],
])(
  'a forced reconnection (%o) lets go of the socket and opens another after %i ms',
  async (options, delay) => {
    const { store, service, sockets, tv } = setUp({ connected: true });
    // The old socket doesn't close at once, so the service has to let go of it without waiting for
    // its end.
    sockets.closeAtOnce = false;
    service.connect();
    sockets.newest.accept();
    tv.requestReconnect('force', { ...options, forceDisconnect: true });
    expect(service.hasLiveSocket()).toBe(false);
    expect(store.getState().connected).toBe(false);
    // One millisecond before the delay is over there is still only the first socket; the next
    // millisecond brings the second.
    await vi.advanceTimersByTimeAsync(delay - 1);
    expect(sockets.opened).toHaveLength(1);
    await vi.advanceTimersByTimeAsync(1);
    expect(sockets.opened).toHaveLength(2);
  },
);

test('connect is spaced, and refused while an attempt is under way', () => {
  const { store, sockets, tv } = setUp();
  const attempt = () => {
    tv.connect();
    return sockets.opened.length;
  };
  expect(attempt()).toBe(1);
  expect(store.getState()).toMatchObject({ connecting: true, tvState: 'connecting' });
  // Ten seconds are far more than the spacing, so this refusal comes from the attempt under way.
  vi.setSystemTime(Date.now() + 10_000);
  expect(attempt()).toBe(1);

  sockets.newest.end(1006);
  // Clears the attempt and dates it to now, which leaves the spacing alone to decide: 499 ms are
  // too few, 500 ms are enough.
  store.setState({ _isConnecting: false, _lastConnectAttempt: Date.now() });
  vi.setSystemTime(Date.now() + 499);
  expect(attempt()).toBe(1);
  vi.setSystemTime(Date.now() + 1);
  expect(attempt()).toBe(2);
});

test('connect waits a moment for a service that is still being made', async () => {
  const { store, service, sockets, tv } = setUp({ _webSocketService: null });
  tv.connect();
  // The service arrives only after connect was called, so the socket must come from a later look
  // at the store.
  store.setState({ _webSocketService: service });
  await vi.advanceTimersByTimeAsync(100);
  expect(sockets.opened).toHaveLength(1);
});
