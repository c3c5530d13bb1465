// @vitest-environment happy-dom
import { act, cleanup, renderHook } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { pendingReloadCoordinator } from '../../services/restart/PendingReloadCoordinator';
import { useFailurePause } from './useFailurePause';
import { useMediaBoundary } from './useMediaBoundary';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

const LIST = ['a', 'b'].map((id) => ({ id, type: 'video' as const }));
const guards = { isOTADownloading: false, isHeld: false, isShuttingDown: false };

test('an item gives way at its end, also when the restart that waited for this hangs', () => {
  const onMediaEnd = vi.fn();
  const { result } = renderHook(() =>
    useMediaBoundary({
      onMediaStart: () => undefined,
      onMediaEnd,
      onError: () => undefined,
      playList: LIST,
      showingNumber: 1,
      isSingleVideo: false,
      guards,
    }),
  );
  const restart = vi.fn(() => new Promise<void>(() => undefined));
  pendingReloadCoordinator.request('update', restart);
  result.current.showing.show(1, { id: 'film', type: 'video' });
  act(() => result.current.showing.end());
  expect(restart).toHaveBeenCalledOnce();
  expect(onMediaEnd).toHaveBeenCalledOnce();
});

test('a playlist of which nothing can be shown is tried ever more slowly, and at once when a new item comes', () => {
  const next = vi.fn();
  const { result, rerender } = renderHook((number: number) => useFailurePause(LIST, number), {
    initialProps: 1,
  });
  let showing = 1;
  const fail = (seconds: number) => {
    rerender((showing += 1));
    act(() => {
      result.current.onFailure();
      // An item that fails twice has failed once.
      result.current.onFailure();
      result.current.pauseBefore(next);
    });
    act(() => void vi.advanceTimersByTime(seconds * 1000));
    return next.mock.calls.length;
  };
  expect([fail(0), fail(0), fail(0.9)]).toEqual([1, 2, 2]);
  expect(result.current.isNothingShown).toBe(true);
  expect([fail(2), fail(3), fail(8)]).toEqual([3, 3, 4]);

  fail(0);
  rerender((showing += 1));
  act(() => void vi.advanceTimersByTime(60_000));
  expect(next).toHaveBeenCalledTimes(4);

  act(() => result.current.onPicture());
  expect(result.current.isNothingShown).toBe(false);
  act(() => result.current.pauseBefore(next));
  expect(fail(0)).toBe(6);
});

test('a film that can’t be played takes nothing from the picture beside it, which never left the screen', () => {
  const next = vi.fn();
  const { result } = renderHook(() => useFailurePause(LIST, 1));
  for (let lap = 1; lap <= 10; lap++) {
    act(() => {
      result.current.onFailure();
      result.current.pauseBefore(next);
      result.current.pauseBefore(next);
    });
  }
  expect(next).toHaveBeenCalledTimes(20);
});
