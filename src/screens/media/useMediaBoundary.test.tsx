// @vitest-environment happy-dom
import { act, cleanup, renderHook } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { useFailurePause } from './useFailurePause';
import { useMediaBoundary } from './useMediaBoundary';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

test('a film that gets stuck again with a new player makes way for the next item', () => {
  const onMediaEnd = vi.fn();
  const { result } = renderHook(() =>
    useMediaBoundary({
      onMediaStart: () => undefined,
      onMediaEnd,
      onError: () => undefined,
      itemCount: 2,
      sessionKey: '',
      isSingleVideo: false,
      guards: {},
    }),
  );
  const getStuck = () => act(() => result.current.handleRecoveryRemount());
  const playOn = () => {
    act(() => void vi.advanceTimersByTime(30_000));
    result.current.handleRecoverySuccess();
  };

  result.current.showing.show('film', { id: 'film', type: 'video' });
  getStuck();
  expect(result.current.isVideoMounted).toBe(false);
  playOn();
  expect(result.current.isVideoMounted).toBe(true);
  expect(onMediaEnd).not.toHaveBeenCalled();

  getStuck();
  expect(result.current.isVideoMounted).toBe(true);
  expect(onMediaEnd).toHaveBeenCalledOnce();

  // The next one may have a new player too.
  result.current.showing.show('another', { id: 'another', type: 'video' });
  playOn();
  getStuck();
  expect(result.current.isVideoMounted).toBe(false);
});

test('a playlist of which nothing can be shown is tried ever more slowly, and at once when a new item comes', () => {
  const next = vi.fn();
  const { result, rerender } = renderHook((key: string) => useFailurePause(2, key), { initialProps: 'a' });
  const fail = (seconds: number) => {
    act(() => {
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
  rerender('b');
  act(() => void vi.advanceTimersByTime(60_000));
  expect(next).toHaveBeenCalledTimes(4);

  act(() => result.current.onPicture());
  expect(result.current.isNothingShown).toBe(false);
  expect(fail(0)).toBe(5);
});
