/*
 * Checks when a failed download leads to a new playlist, with a clock moved by hand and a mocked
 * refresh. Both tests depend on the order of the calls, since each attempt starts a cooldown for
 * its media.
 */
import { expect, test, vi } from 'vitest';

import { StaleUrlRecoveryService } from './staleUrlRecovery';

/**
 * Has to match the service's default, as setUp passes no cooldown of its own.
 */
const COOLDOWN_MS = 600_000;

function setUp() {
  const clock = { now: Date.UTC(2026, 0, 5) };
  // Room for two medias, so that a third pushes one out.
  const service = new StaleUrlRecoveryService({ maxTracked: 2, now: () => clock.now });
  const refresh = vi.fn<(reason: string) => Promise<void>>().mockResolvedValue();
  const fail = (mediaId: string, errorCode = 'HTTP_404', isPermanent = true) =>
    service.handleDownloadFailure({ mediaId, errorCode, isPermanent }, refresh);
  return { clock, refresh, fail };
}

test('only a stale address of a known media is worth a new playlist, once in ten minutes', async () => {
  const { clock, refresh, fail } = setUp();
  // None of these refusals is recorded, so 'a' is still free for its first attempt below.
  expect([await fail(''), await fail('a', 'HTTP_500'), await fail('a', 'HTTP_404', false)]).toEqual([
    false,
    false,
    false,
  ]);
  expect([await fail('a'), await fail('b', 'HTTP_403'), await fail('a')]).toEqual([true, true, false]);
  // At 599,999 ms the cooldown still holds; at 600,000 it is over.
  clock.now += COOLDOWN_MS - 1;
  expect(await fail('a')).toBe(false);
  clock.now += 1;
  expect(await fail('a')).toBe(true);
  expect(refresh).toHaveBeenCalledTimes(3);
});

test('a refresh that fails counts as an attempt, and the longest known media is forgotten first', async () => {
  const { refresh, fail } = setUp();
  refresh.mockRejectedValueOnce(new Error('no network'));
  // The first is false because the refresh failed, the second because the attempt was recorded
  // before it.
  expect([await fail('a'), await fail('a')]).toEqual([false, false]);
  await fail('b');
  // The third media exceeds the limit of two, and 'a', the first one in, is dropped along with its
  // cooldown.
  await fail('c');
  expect([await fail('b'), await fail('a')]).toEqual([false, true]);
});
