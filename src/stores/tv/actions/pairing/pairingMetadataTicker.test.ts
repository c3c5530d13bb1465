/*
 * Runs the countdown ticker against a real socket service and store under a fake clock. The first
 * test follows a code until the screen is paired, the second lets it expire and records when
 * replacements are asked for. The regeneration state belongs to the module, so it is reset before
 * each test, or failures of one would delay the other.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { WebSocketService } from '../../../../services/websocket/WebSocketService';
import { createTVStore } from '../../tvStore';
import { createStartPairingMetadataTicker, resetRegenState } from './pairingMetadataTicker';

const TTL_MS = 300_000;

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5) });
  resetRegenState();
});

afterEach(() => {
  vi.useRealTimers();
});

function setUp() {
  const service = new WebSocketService('wss://server/ws', {
    shouldConnectToBackend: () => true,
    getAppMode: () => 'account',
  });
  service.handlePairingCodeReceived('123456');
  const store = createTVStore();
  store.setState({ _webSocketService: service, connected: true });
  const regenerate = vi.spyOn(service, 'forceNewPairingCodeGeneration');
  createStartPairingMetadataTicker(store.setState, store.getState)();
  return { service, store, regenerate };
}

test('the countdown follows the code, tells observers once a second, and ends with the pairing', async () => {
  const { store } = setUp();
  const told = vi.fn();
  store.subscribe(told);
  await vi.advanceTimersByTimeAsync(10_000);
  // Each of the ten ticks changes the remaining seconds, and so writes to the store exactly once:
  // 300 - 10 = 290.
  expect(told).toHaveBeenCalledTimes(10);
  expect(store.getState()).toMatchObject({
    pairingCode: '123456',
    pairingCodeMetadata: { timeRemaining: 290, isExpired: false },
  });
  store.setState({ authenticated: true });
  await vi.advanceTimersByTimeAsync(1000);
  expect(store.getState()).toMatchObject({ pairingCodeMetadata: null, _pairingMetadataInterval: null });
  // No timer at all is left, neither the ticker's nor one of the socket service.
  expect(vi.getTimerCount()).toBe(0);
});

test('an expired code is replaced, with growing pauses and a long one after five failures', async () => {
  const { service, store, regenerate } = setUp();
  const attempts: number[] = [];
  const start = Date.now() + TTL_MS;
  regenerate.mockImplementation(async () => {
    attempts.push((Date.now() - start) / 1000);
    if (attempts.length <= 6) throw new Error('refused');
    service.handlePairingCodeReceived('654321');
    return '654321';
  });
  await vi.advanceTimersByTimeAsync(TTL_MS + 200_000);
  // Seconds since the expiry. The failures are followed by pauses of 5, 10, 20, 30 and 30 s, the
  // last two held at the limit. At 95 the ticker finds five failures and waits 60 s instead of
  // asking. The attempt at 155 starts the count anew, so its failure costs 5 s again, and the one
  // at 160 succeeds.
  expect(attempts).toEqual([0, 5, 15, 35, 65, 155, 160]);
  expect(store.getState().pairingCode).toBe('654321');
});
