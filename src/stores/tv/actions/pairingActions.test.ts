/*
 * Tests how a pairing code is asked for and what the viewer sees when that succeeds, fails, hangs
 * or is overtaken by a pairing. Most tests use a real store and socket service with the request
 * for a code replaced, and one runs a whole simulated television. The clock is faked, so that time
 * limits pass at once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { WebSocketService } from '../../../services/websocket/WebSocketService';
import {
  clearPairingPermanentStop,
  isPairingPollingActive,
  startPairingPolling,
  stopPairingPolling,
} from '../pairingPollingService';
import type { TVStoreState } from '../state';
import { Television } from '../testing/Television';
import { createTVStore } from '../tvStore';

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5) });
});

// The polling and its permanent stop live outside the store, so a new store does not clear them;
// left alone they would carry over into the next test.
afterEach(() => {
  stopPairingPolling();
  clearPairingPermanentStop();
  vi.useRealTimers();
});

/**
 * The spy still calls the real method until a test gives it another answer. The state passed in
 * comes last and overrides the defaults.
 */
function setUp(state: Partial<TVStoreState> = {}) {
  const service = new WebSocketService('wss://server/ws', {
    shouldConnectToBackend: () => true,
    getAppMode: () => 'account',
  });
  const store = createTVStore();
  store.setState({ _webSocketService: service, connected: true, tvId: 'tv_1', ...state });
  const request = vi.spyOn(service, 'ensurePairingCodeGeneration');
  return { service, store, request };
}

// The text is chosen by words in the failure's message. The third message has none of them and
// gets the general text.
test.each([
  ['Timeout aguardando conexão WebSocket', 'Timeout: servidor não respondeu a tempo'],
  ['Network request failed', 'Erro de rede: verifique sua conexão'],
  ['TV já autenticada', 'Erro ao gerar código de pareamento'],
])('a request that fails with "%s" tells the viewer "%s"', async (failure, codeGenerationError) => {
  const { store, request } = setUp();
  request.mockRejectedValue(new Error(failure));
  await store.getState().generateNewCode();
  expect(store.getState()).toMatchObject({ codeGenerationError, isGeneratingCode: false, tvState: 'error' });
});

test('a request that is never answered ends all the same', async () => {
  const { store, request } = setUp();
  request.mockReturnValue(new Promise(() => undefined));
  // Not awaited, because the promise can settle only after the clock has been moved on below.
  void store.getState().generateNewCode();
  expect(store.getState().isGeneratingCode).toBe(true);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(store.getState()).toMatchObject({
    isGeneratingCode: false,
    codeGenerationError: 'Timeout: servidor não respondeu a tempo',
  });
});

// Both endings matter: a late code must not put the screen back to waiting, and a late error must
// not show a failure on a paired screen.
test.each([
  ['a code', async () => '123456'],
  ['an error', () => Promise.reject(new Error('TV já autenticada'))],
])('a screen that is paired meanwhile stays so when its request ends with %s', async (_, answer) => {
  const { store, request } = setUp();
  request.mockImplementation(answer);
  // The action runs up to its wait for the code before it returns, so the login on the next line
  // falls in the middle of the request.
  const generating = store.getState().generateNewCode();
  store.setState({ authenticated: true, tvState: 'paired' });
  await generating;
  expect(store.getState()).toMatchObject({ tvState: 'paired', isGeneratingCode: false, error: null });
});

test('a pairing by the old code leaves no trace of the request for a new one', async () => {
  const tv = new Television();
  await tv.start();
  // A code that is still valid would be shown again without a request, and there would be nothing
  // to overtake.
  tv.state._webSocketService?.invalidatePairingCode();
  void tv.state.generateNewCode();
  await tv.pair();
  // Long enough for the request's 30 s limit to pass, so that a late timeout would show up in the
  // state.
  await tv.pass(30_000);
  expect(tv.state).toMatchObject({ authenticated: true, isGeneratingCode: false, codeGenerationError: null });
  expect(tv.heard('tv_code_register')).toHaveLength(1);
});

test('a code that is still good is shown again, and a login keeps one from being asked for', async () => {
  const { service, store, request } = setUp();
  service.handlePairingCodeReceived('123456');
  await store.getState().generateNewCode();
  expect(store.getState()).toMatchObject({ pairingCode: '123456', tvState: 'waiting_pairing' });
  // The userId alone counts as a login here, although authenticated is not set. The code is
  // emptied to show that the service's valid one is not put back.
  store.setState({ userId: 'owner', pairingCode: '' });
  await store.getState().generateNewCode();
  expect(store.getState().pairingCode).toBe('');
  expect(request).not.toHaveBeenCalled();
});

test('a new code lets the screen ask for its pairing over HTTP again', async () => {
  const { store, request } = setUp({ authenticated: true, token: 'jwt' });
  // Polling that starts on an authenticated screen leaves the permanent stop behind. The second
  // start, with the login gone, is therefore refused until a new code lifts the stop.
  startPairingPolling('tv_1', store.setState, store.getState);
  store.setState({ authenticated: false, token: null });
  startPairingPolling('tv_1', store.setState, store.getState);
  expect(isPairingPollingActive()).toBe(false);
  request.mockResolvedValue('123456');
  await store.getState().generateNewCode();
  expect(isPairingPollingActive()).toBe(true);
});
