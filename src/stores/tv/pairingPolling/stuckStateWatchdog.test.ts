import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import type { TVStoreState } from '../state';
import { Television } from '../testing/Television';
import { createTVStore } from '../tvStore';

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5) });
  vi.resetModules();
});

afterEach(() => {
  vi.useRealTimers();
});

async function watch(state: Partial<TVStoreState>) {
  const reset = vi.fn(async () => undefined);
  vi.doMock('../tvResetService', () => ({ performFactoryReset: reset }));
  const { markPostOTABoot, startStuckStateWatchdog } = await import('../pairingPollingService');
  const store = createTVStore();
  store.setState({ authenticated: true, ...state });
  const reconnect = vi.spyOn(store.getState(), 'requestReconnect').mockReturnValue();
  const begin = () => startStuckStateWatchdog(store.setState, store.getState);
  return { store, reset, reconnect, begin, markPostOTABoot };
}

test('a screen that stays stuck after its pairing is reconnected, and at last reset', async () => {
  const { reset, reconnect, begin } = await watch({ tvState: 'connecting' });
  begin();
  await vi.advanceTimersByTimeAsync(30_000);
  expect(reconnect).toHaveBeenCalledOnce();
  expect(reset).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(30_000);
  expect(reset).toHaveBeenCalledOnce();
});

test('a screen that is well at the first look is left in peace', async () => {
  const { store, reset, reconnect, begin } = await watch({ tvState: 'paired' });
  begin();
  await vi.advanceTimersByTimeAsync(30_000);
  store.setState({ tvState: 'connecting' });
  await vi.advanceTimersByTimeAsync(600_000);
  expect(reconnect).not.toHaveBeenCalled();
  expect(reset).not.toHaveBeenCalled();
});

test('just after an update the screen gets more time, and no reset within the first minutes', async () => {
  const { reset, reconnect, begin, markPostOTABoot } = await watch({ tvState: 'connecting' });
  markPostOTABoot();
  begin();
  await vi.advanceTimersByTimeAsync(119_000);
  expect(reconnect).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(180_000);
  expect(reconnect).toHaveBeenCalledOnce();
  markPostOTABoot();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(reconnect).toHaveBeenCalledTimes(2);
  expect(reset).not.toHaveBeenCalled();
});

test('a code that comes too late does not cost a new screen its account', async () => {
  const tv = new Television();
  await tv.start();
  await tv.pair();
  tv.state._handleWebSocketMessage({ type: 'tv_register_response', data: { success: true } });
  expect(tv.state.tvState).toBe('playing');
  tv.state._handleWebSocketMessage({ type: 'tv_code_generated', data: { code: '123456' } });
  expect(tv.state.tvState).toBe('waiting_pairing');
  await tv.pass(120_000);
  expect(tv.state).toMatchObject({ authenticated: true, connected: true, tvState: 'paired' });
});
