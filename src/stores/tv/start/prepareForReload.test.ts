/*
 * A paired television on a fake clock is brought to rest for a reload, and then either gets its
 * decoder back in time, or doesn't, or has no network. The tests read the shutdown flags from the
 * store during and after the preparation. Since no reload really follows, two of them call
 * `resumeAfterShutdown` to show that the screen recovers.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { Television } from '../testing/Television';

let tv: Television;

beforeEach(async () => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5) });
  tv = new Television();
  await tv.start();
  await tv.pair();
});

afterEach(() => {
  vi.useRealTimers();
});

const store = async () => (await import('../tvStore')).useTVStore;

test('a screen comes to rest as soon as its decoder is free, and lives on when no restart follows', async () => {
  const preparing = tv.state.prepareForReload();
  expect(tv.state).toMatchObject({ isShuttingDown: true, _isPreparingReload: true });
  // The second call returns at once because `_isPreparingReload` is set. It must not clear that
  // flag, which belongs to the first call.
  await tv.state.prepareForReload();
  expect(tv.state._isPreparingReload).toBe(true);
  tv.state._decoderReleaseResolver?.();
  await preparing;
  await tv.pass(60_000);
  expect(tv.state).toMatchObject({
    isShuttingDown: true,
    _isPreparingReload: false,
    connected: false,
    _mediaSyncInterval: null,
  });
  expect(tv.server.connections()).toEqual([]);

  const { resumeAfterShutdown } = await import('./prepareForReload');
  await resumeAfterShutdown(await store());
  await tv.pass(10_000);
  expect(tv.state).toMatchObject({ isShuttingDown: false, connected: true, authenticated: true });
  expect(['paired', 'playing']).toContain(tv.state.tvState);
  expect(tv.state._mediaSyncInterval).not.toBeNull();
  expect(tv.state._rawMedias).toHaveLength(5);
});

test('a player that keeps its decoder is waited for three seconds, and an abort ends it there', async () => {
  const abort = new AbortController();
  const isDone = vi.fn();
  const { setState } = await store();
  void tv.state.prepareForReload(abort.signal).then(isDone);
  // With the resolver gone nobody can report the release, so only the time limit ends the wait.
  setState({ _decoderReleaseResolver: null });
  await tv.pass(100);
  abort.abort();
  // 100 + 2899 = 2999 ms, one short of the 3000 ms limit. The abort doesn't cut the wait short; it
  // is heard at the next check between phases.
  await tv.pass(2899);
  expect(isDone).not.toHaveBeenCalled();
  await tv.pass(1);
  expect(isDone).toHaveBeenCalled();
  // An aborted preparation never becomes ready, so `isShuttingDown` is taken back too.
  expect(tv.state).toMatchObject({ isShuttingDown: false, _isPreparingReload: false });
});

test('without a network, too, the playlist goes on when no restart follows', async () => {
  await tv.pass(10_000);
  tv.loseNetwork();
  void tv.state.prepareForReload();
  // Covers the 3000 ms wait for a decoder that nobody releases here.
  await tv.pass(5000);
  const { resumeAfterShutdown } = await import('./prepareForReload');
  void resumeAfterShutdown(await store());
  await tv.pass(10_000);
  const { currentMediaIndex } = tv.state;
  tv.state.nextMedia();
  await tv.pass(1000);
  expect(tv.state.currentMediaIndex).toBe(currentMediaIndex + 1);
});
