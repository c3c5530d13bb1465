// @vitest-environment happy-dom
import { act, cleanup, renderHook } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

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
      isSingleVideo: false,
      isBlocked: false,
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
