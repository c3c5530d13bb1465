import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { API_CONFIG } from '../../constants/apiConfig';
import { createMemoryDevice, type MemoryDevice } from '../../platform/memory';
import type { ServerAnswer } from '../../platform/memory/MemoryServer';
import { HttpService } from '../http/httpService';
import { getLogger } from '../logging/getLogger';
import { PairingPolling } from './PairingPolling';

const ADDRESS = `${API_CONFIG.apiBaseUrl}/api/auth/tv/pairing-result/tv_1`;
const RESULT = {
  success: true,
  paired: true,
  access_token: 'header.payload.signature',
  userId: 'owner',
  tv_id: 'tv_1',
};

let device: MemoryDevice;
let polling: PairingPolling;
const screen = {
  tvId: 'tv_1',
  isAuthenticated: false,
  takePairing: vi.fn(async () => void (screen.isAuthenticated = true)),
  replacePairingCode: vi.fn(async () => true),
};

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5) });
  device = createMemoryDevice();
  screen.isAuthenticated = false;
  vi.clearAllMocks();
  polling = new PairingPolling(screen, new HttpService(device.http));
});

afterEach(() => {
  vi.useRealTimers();
});

test.each<[string, ServerAnswer, { goesOn: boolean; mayStartAgain: boolean; asksForCode?: boolean }]>([
  [
    'the screen is paired already',
    { status: 410, body: { reason: 'already_paired' } },
    { goesOn: false, mayStartAgain: false },
  ],
  ['a portal says 410', { status: 410, body: '<html>' }, { goesOn: true, mayStartAgain: true }],
  [
    'the server knows no code',
    { status: 410, body: { message: 'Please RE-REGISTER' } },
    { goesOn: false, mayStartAgain: true, asksForCode: true },
  ],
  ['it asks too often', { status: 429, body: {} }, { goesOn: false, mayStartAgain: true }],
  ['the server is in trouble', { status: 500, body: {} }, { goesOn: true, mayStartAgain: true }],
  ['nobody has typed the code', { body: { success: true } }, { goesOn: true, mayStartAgain: true }],
  [
    'the result has no token',
    { body: { ...RESULT, access_token: '' } },
    { goesOn: true, mayStartAgain: true },
  ],
])('when %s', async (_, answer, { goesOn, mayStartAgain, asksForCode = false }) => {
  device.server.answer(ADDRESS, answer);
  polling.ensureLayer2PollingActive('test');
  await vi.advanceTimersByTimeAsync(10_000);
  expect(polling.isPairingPollingActive).toBe(goesOn);
  expect(screen.replacePairingCode).toHaveBeenCalledTimes(asksForCode ? 1 : 0);
  expect(screen.takePairing).not.toHaveBeenCalled();
  polling.ensureLayer2PollingActive('test');
  expect(polling.isPairingPollingActive).toBe(mayStartAgain);
});

test('a result pairs the screen once, whoever else looks for it, and when', async () => {
  device.server.answer(ADDRESS, { body: RESULT });
  polling.ensureLayer2PollingActive('test');
  await vi.advanceTimersByTimeAsync(9_999);
  await Promise.all([polling.ask(), polling.ask(), vi.advanceTimersByTimeAsync(30_000)]);
  expect(screen.takePairing).toHaveBeenCalledExactlyOnceWith(
    { token: RESULT.access_token, userId: 'owner', tvId: 'tv_1' },
    'restPolling',
  );
  expect(polling.isPairingPollingActive).toBe(false);

  screen.isAuthenticated = false;
  expect(await polling.ask()).toBe('not_yet');
  device.server.answer(ADDRESS, { body: { ...RESULT, access_token: 'header.new.signature' } });
  expect(await polling.ask()).toBe('paired');
});

test('the polling ends after five minutes whatever the clock says, and a single look still finds a result', async () => {
  device.server.answer(ADDRESS, { body: {} });
  polling.ensureLayer2PollingActive('test');
  vi.setSystemTime(Date.UTC(2030, 0, 1));
  await vi.advanceTimersByTimeAsync(600_000);
  expect(device.server.requests.length).toBeGreaterThanOrEqual(29);
  expect(device.server.requests.length).toBeLessThanOrEqual(30);

  polling.ensureLayer2PollingActive('another code');
  expect(polling.isPairingPollingActive).toBe(false);
  device.server.answer(ADDRESS, { body: RESULT });
  expect(await polling.ask()).toBe('paired');
});

test.each([
  [true, 'info', 'orphan_no_active_code: solicitação de novo código enviada com sucesso.'],
  [false, 'error', 'orphan_no_active_code: falha ao solicitar novo código'],
] as const)('the log tells whether a new code came: %s', async (isThere, level, text) => {
  const tell = vi.spyOn(getLogger('pairing-polling'), level);
  screen.replacePairingCode.mockResolvedValueOnce(isThere);
  device.server.answer(ADDRESS, { status: 410, body: { reason: 'orphan_no_active_code' } });
  polling.ensureLayer2PollingActive('test');
  await vi.advanceTimersByTimeAsync(10_000);
  expect(tell).toHaveBeenLastCalledWith(expect.stringContaining(text));
});
