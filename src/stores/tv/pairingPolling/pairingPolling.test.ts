import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { API_CONFIG } from '../../../constants/apiConfig';
import { sleep } from '../../../lib/sleep';
import { current as device } from '../../../platform/current';
import { WebSocketService } from '../../../services/websocket/WebSocketService';
import {
  clearPairingPermanentStop,
  ensureLayer2PollingActive,
  isPairingPermanentlyStopped,
  isPairingPollingActive,
  stopPairingPolling,
} from '../pairingPollingService';
import { createTVStore } from '../tvStore';

const TV_ID = 'tv_1';
const ADDRESS = `${API_CONFIG.apiBaseUrl}/api/auth/tv/pairing-result/${TV_ID}`;
const TOKENS = {
  access_token: 'header.payload.signature',
  userId: 'owner',
  tv_id: 'tv_11111111-1111-4111-8111-111111111111',
};

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5) });
  device.reset();
  clearPairingPermanentStop();
});

afterEach(() => {
  stopPairingPolling();
  vi.useRealTimers();
});

function start(answer: Parameters<typeof device.server.answer>[1]) {
  device.server.answer(ADDRESS, answer);
  const service = new WebSocketService('wss://server/ws', {
    shouldConnectToBackend: () => true,
    getAppMode: () => 'account',
  });
  const newCode = vi.spyOn(service, 'forceNewPairingCodeGeneration').mockResolvedValue('123456');
  const store = createTVStore();
  store.setState({ _webSocketService: service, tvState: 'waiting_pairing' });
  const restart = () => ensureLayer2PollingActive(TV_ID, store.setState, store.getState);
  restart();
  return { store, newCode, restart };
}

const polls = () => device.server.requests.filter(({ url }) => url === ADDRESS).length;

test.each([
  [
    { status: 410, body: { reason: 'already_paired' } },
    { goesOn: false, isLatched: true, asksForCode: false },
  ],
  [
    { status: 410, body: 'gone' },
    { goesOn: false, isLatched: true, asksForCode: false },
  ],
  [
    { status: 410, body: { message: 'Please RE-REGISTER' } },
    { goesOn: false, isLatched: false, asksForCode: true },
  ],
  [{ status: 429 }, { goesOn: false, isLatched: false, asksForCode: false }],
  [{ status: 500 }, { goesOn: true, isLatched: false, asksForCode: false }],
  [{ body: { success: true, paired: false } }, { goesOn: true, isLatched: false, asksForCode: false }],
  [{ body: { success: true, paired: true } }, { goesOn: false, isLatched: false, asksForCode: false }],
])('after the answer %o', async (answer, { goesOn, isLatched, asksForCode }) => {
  const { store, newCode, restart } = start(answer);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(isPairingPollingActive()).toBe(goesOn);
  expect(isPairingPermanentlyStopped()).toBe(isLatched);
  expect(newCode).toHaveBeenCalledTimes(asksForCode ? 1 : 0);
  expect(store.getState().authenticated).toBe(false);
  restart();
  expect(isPairingPollingActive()).toBe(!isLatched);
});

test('a result pairs the screen, and the polling ends', async () => {
  const { store } = start({ body: { success: true, paired: true, ...TOKENS } });
  await vi.advanceTimersByTimeAsync(60_000);
  expect(store.getState()).toMatchObject({ authenticated: true, userId: 'owner', tvId: TOKENS.tv_id });
  expect(polls()).toBe(1);
});

test('a result that comes after another road has paired the screen is not applied again', async () => {
  const { store } = start({ body: { success: true, paired: true, ...TOKENS } });
  vi.spyOn(device, 'http').mockImplementation(async (url, request) => {
    const answer = await device.server.send(url, request);
    const json = () => sleep(5000).then(() => answer.json());
    return { ...answer, json };
  });
  await vi.advanceTimersByTimeAsync(12_000);
  stopPairingPolling();
  store.setState({ authenticated: true, token: 'newer', userId: 'owner' });
  await vi.advanceTimersByTimeAsync(10_000);
  expect(store.getState().token).toBe('newer');
});

test('the polling gives up after five minutes, also when no answer ever comes', async () => {
  start(() => new Promise(() => undefined));
  await vi.advanceTimersByTimeAsync(600_000);
  expect(polls()).toBe(30);
  expect(isPairingPermanentlyStopped()).toBe(true);
});
