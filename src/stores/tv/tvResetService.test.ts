import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { current as device } from '../../platform/current';
import { tvIdentityManager } from '../../services/identity/tvIdentityManager';
import { mediaCacheService } from '../../services/mediaCacheService';
import { persistenceService } from '../../services/persistenceService';
import { batchQueueService } from '../../services/queue/batchQueueService';
import { WebSocketService } from '../../services/websocket/WebSocketService';
import { performFactoryReset } from './tvResetService';
import { createTVStore } from './tvStore';

const TV_ID = 'tv_11111111-1111-4111-8111-111111111111';

beforeEach(async () => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5) });
  device.reset();
  await tvIdentityManager.syncWithServer(TV_ID);
  await persistenceService.saveAuthData({
    token: 'header.payload.signature',
    userId: 'owner',
    authenticatedAt: new Date().toISOString(),
  });
});

afterEach(() => {
  vi.useRealTimers();
});

function setUp() {
  const store = createTVStore();
  store.setState({
    authenticated: true,
    token: 'header.payload.signature',
    tvState: 'playing',
    removalInProgress: true,
    isScreenLocked: true,
  });
  const reset = (generateNewCode: boolean) =>
    performFactoryReset(store.setState, store.getState, { reason: 'tv_remove_request', generateNewCode });
  return { store, reset };
}

test.each([
  ['can’t be deleted', () => vi.spyOn(mediaCacheService, 'clearAll').mockRejectedValue(new Error('EBUSY'))],
  ['are still there', () => vi.spyOn(mediaCacheService, 'getCacheSize').mockResolvedValue(1)],
])('a screen whose media %s keeps its login and can be reset again', async (_, obstruct) => {
  const obstruction = obstruct();
  const { store, reset } = setUp();
  await expect(reset(true)).rejects.toThrow('Media cleanup');
  expect(store.getState()).toMatchObject({
    authenticated: true,
    tvState: 'playing',
    removalInProgress: false,
  });
  expect(await persistenceService.getAuthData()).not.toBeNull();
  expect(await tvIdentityManager.peek()).toBe(TV_ID);

  obstruction.mockRestore();
  await reset(false);
  expect(store.getState().authenticated).toBe(false);
});

test('whatever else fails, login, identity and reports are gone in the end', async () => {
  await batchQueueService.enqueue('tv_status', { status: 'ONLINE' });
  vi.spyOn(persistenceService, 'clearAllData').mockRejectedValue(new Error('storage'));
  const { store, reset } = setUp();
  await reset(false);
  expect(await persistenceService.getAuthData()).toBeNull();
  expect(await tvIdentityManager.peek()).toBeNull();
  expect(batchQueueService.getPendingCount()).toBe(0);
  expect(store.getState()).toMatchObject({
    authenticated: false,
    token: null,
    tvState: 'waiting_pairing',
    isScreenLocked: false,
    removalInProgress: false,
    isGeneratingCode: false,
  });
});

test('without a server the reset ends all the same, and the screen goes on trying to connect', async () => {
  const service = new WebSocketService('wss://server/ws', {
    shouldConnectToBackend: () => true,
    getAppMode: () => 'account',
  });
  const { store, reset } = setUp();
  store.setState({ _webSocketService: service });
  const resetting = reset(true);
  await vi.advanceTimersByTimeAsync(11_000);
  await resetting;
  expect(store.getState()).toMatchObject({
    isGeneratingCode: false,
    codeGenerationError: 'Timeout aguardando conexão WebSocket',
    _webSocketService: service,
  });
  expect(service.hasLiveSocket()).toBe(true);
});
