/*
 * Walks one service through a sequence of failed downloads under fake time. Both of its limits are
 * at work here, ten minutes for a media and five between any two fetches, so the steps depend on
 * each other and on their order.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { StaleUrlRecoveryService } from './staleUrlRecovery';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('only a stale address of a known media is worth a new playlist, and one answers for all', async () => {
  const service = new StaleUrlRecoveryService();
  const refresh = vi.fn<(reason: string) => Promise<void>>().mockResolvedValue();
  const fetchesAfter = async (mediaId: string, errorCode = 'HTTP_404', isPermanent = true) => {
    refresh.mockClear();
    await service.handleDownloadFailure({ mediaId, errorCode, isPermanent }, refresh);
    return refresh.mock.calls.length;
  };
  expect(await fetchesAfter('')).toBe(0);
  expect(await fetchesAfter('a', 'HTTP_500')).toBe(0);
  expect(await fetchesAfter('a', 'HTTP_404', false)).toBe(0);

  // One that fails counts as well.
  refresh.mockRejectedValueOnce(new Error('no network'));
  expect(await fetchesAfter('a')).toBe(1);
  expect(await fetchesAfter('b', 'HTTP_403')).toBe(0);
  await vi.advanceTimersByTimeAsync(300_000);
  // The general pause is over, but "a" has waited only 300 of its 600 seconds. "b" may go, since
  // its refused try was never recorded.
  expect(await fetchesAfter('a')).toBe(0);
  expect(await fetchesAfter('b', 'HTTP_403')).toBe(1);
  await vi.advanceTimersByTimeAsync(300_000);
  expect(await fetchesAfter('a')).toBe(1);
});
