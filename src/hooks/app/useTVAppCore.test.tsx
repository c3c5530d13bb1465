// @vitest-environment happy-dom
import { act, cleanup, renderHook } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import type { Media } from '../../services/media/Media';
import { metricsBatcher } from '../../services/metricsBatcher';
import { useTVStore } from '../../stores/tv/tvStore';
import { useTVAppCore } from './useTVAppCore';

// Both stages of the start-up have resolved already, so the hook gets to playing without a real
// one.
vi.mock('./initializeApp', () => ({
  initializeApp: () => ({ restored: Promise.resolve(), completed: Promise.resolve() }),
}));

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  cleanup();
  // With true the initial state replaces the whole one instead of being merged into it, so nothing
  // set by a test reaches the next.
  useTVStore.setState(useTVStore.getInitialState(), true);
  vi.useRealTimers();
});

test('a locked screen neither reports its item as shown nor moves through its playlist', () => {
  const enqueue = vi.spyOn(metricsBatcher, 'enqueue').mockResolvedValue(undefined);
  const nextMedia = vi.fn();
  const medias: Media[] = ['pão', 'café'].map((id) => ({ id, type: 'image', isActive: true }));
  const login = { authenticated: true, token: 't', userId: 'ana', tvId: 'tv' };
  useTVStore.setState({ ...login, medias, nextMedia });
  const { result } = renderHook(() => useTVAppCore());
  const pass = (seconds: number) => act(() => void vi.advanceTimersByTime(seconds * 1000));

  act(() => result.current.handleMediaStartCallback());
  pass(5);
  // The lock changes the view, which holds the playlist: the showing ends here, after the 5
  // seconds that are expected below.
  act(() => useTVStore.setState({ isScreenLocked: true }));
  expect(enqueue).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ mediaId: 'pão', viewTimeSec: 5 }),
  );
  // An hour gives a timer or watchdog that still ran behind the lock ample time to call nextMedia.
  pass(3600);
  expect(nextMedia).not.toHaveBeenCalled();
});
