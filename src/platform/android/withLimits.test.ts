import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { withLimits } from './withLimits';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('ends every call of a native service, an installation last', async () => {
  const hangs = () => new Promise<void>(() => undefined);
  const service = withLimits({ beat: hangs, installApk: hangs, getVersion: async () => '2' });
  expect(await service.getVersion()).toBe('2');

  const onInstalled = vi.fn();
  void service.installApk().catch(onInstalled);
  const beat = expect(service.beat()).rejects.toThrow('beat: no answer for 30000 ms');
  await vi.advanceTimersByTimeAsync(30_000);
  await beat;
  expect(onInstalled).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(570_000);
  expect(onInstalled).toHaveBeenCalled();
});
