import { expect, test, vi } from 'vitest';

import { current as device } from '../platform/current';
import { useDebugStore } from './debugStore';

test('a store that takes no writes gives no rejection that nobody hears, since that would restart the player', async () => {
  device.storage.fail('set');
  const onRejection = vi.fn();
  process.once('unhandledRejection', onRejection);
  useDebugStore.getState().setShowConnectionStatus(true);
  await new Promise((resolve) => setTimeout(resolve));
  expect(onRejection).not.toHaveBeenCalled();
  expect(useDebugStore.getState().showConnectionStatus).toBe(true);
});
