import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { Television } from '../../stores/tv/testing/Television';

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5) });
});

afterEach(() => {
  vi.useRealTimers();
});

test('a screen that plays for itself leaves the server alone until it is given to an account', async () => {
  const tv = new Television();
  tv.device.storage.entries.set('@quenvaris:app_mode', 'local');
  await tv.start();
  await tv.pass(60_000);
  expect(tv.server.connections()).toHaveLength(0);

  const { useLocalModeStore } = await import('../../stores/localModeStore');
  await useLocalModeStore.getState().setMode('account');
  await tv.pass(10_000);
  expect(tv.state.connected).toBe(true);
  expect(tv.showsGoodCode).toBe(true);
});
