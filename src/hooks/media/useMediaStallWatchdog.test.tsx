// @vitest-environment happy-dom
import { act, cleanup, renderHook } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { useTVStore } from '../../stores/tv/tvStore';
import { useMediaStallWatchdog } from './useMediaStallWatchdog';

beforeEach(() => void vi.useFakeTimers());
// Unmounting comes first, so that the hook's interval is cleared by the same fake clock that made
// it.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

test('an item that stays much too long is passed, but not for the time in which nobody saw it', () => {
  const onStall = vi.fn();
  const { rerender } = renderHook(
    (enabled: boolean) =>
      useMediaStallWatchdog({ currentMediaId: 'a', currentMediaDuration: 40, onStall, enabled }),
    { initialProps: true },
  );
  const pass = (seconds: number) => vi.advanceTimersByTime(seconds * 1000);
  // A duration of 40 s gives a threshold of 60 s. The check at 60 s doesn't exceed it; the one at
  // 70 s does.
  pass(60);
  expect(onStall).not.toHaveBeenCalled();
  pass(10);
  expect(onStall).toHaveBeenCalledOnce();

  // The same item again is another showing.
  pass(50);
  // Without this restart the two stretches of 50 s would add up to 100 s and pass the threshold.
  act(() => useTVStore.setState((state) => ({ playbackRefreshNonce: state.playbackRefreshNonce + 1 })));
  pass(50);
  expect(onStall).toHaveBeenCalledOnce();

  rerender(false);
  pass(3600);
  // Enabling starts from zero, so the hour before it counts for nothing.
  rerender(true);
  pass(60);
  expect(onStall).toHaveBeenCalledOnce();
  pass(10);
  expect(onStall).toHaveBeenCalledTimes(2);
});
