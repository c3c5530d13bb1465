// @vitest-environment happy-dom
import { act, cleanup, renderHook } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { current } from '../../platform/current';
import type { Media } from '../../services/media/Media';
import { mediaCacheService } from '../../services/mediaCacheService';
import { useTVStore } from '../../stores/tv/tvStore';
import { useAppLoading } from './useAppLoading';

const start = vi.hoisted(() => ({ restored: new Promise<void>(() => undefined) }));
vi.mock('./useAppInitialization', () => ({ startApp: () => start }));

const media: Media = { id: 'a', type: 'image' };

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  cleanup();
  useTVStore.setState(useTVStore.getInitialState(), true);
  vi.useRealTimers();
});

const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

test.each([
  ['of a new screen', { cached: [], restored: Promise.resolve(), ms: 500 }],
  ['of a screen that has lost its account', { cached: [media], restored: Promise.resolve(), ms: 200 }],
  ['of a start that hangs', { cached: [media], restored: new Promise<void>(() => undefined), ms: 6000 }],
])('the splash %s', async (_, { cached, restored, ms }) => {
  vi.spyOn(mediaCacheService, 'getCachedMediaList').mockResolvedValue(cached);
  start.restored = restored;
  const { result } = renderHook(() => useAppLoading());
  await pass(ms - 1);
  expect(result.current.loadingState.isLoading).toBe(true);
  await pass(1);
  expect(result.current.loadingState.isLoading).toBe(false);
});

test.each([
  ['when the first picture can be seen', 1000, true],
  ['in the end, when the first picture doesn’t come', 6000, false],
])('the splash of a playlist goes %s', async (_, ms, isSeen) => {
  const login = { authenticated: true, token: 't', userId: 'ana' };
  start.restored = Promise.resolve();
  useTVStore.setState({ ...login, medias: [media], _rawMedias: [media] });
  current.splash.isShown = true;
  const { result } = renderHook(() => useAppLoading());
  await pass(ms - 1);
  expect(result.current.loadingState.isLoading).toBe(true);
  // Nothing is drawn under the system's own, and a film that has begun would only be heard.
  expect(current.splash.isShown).toBe(false);
  if (isSeen) act(() => result.current.showPicture());
  else await pass(1);
  expect(result.current.loadingState.isLoading).toBe(false);
});
