// @vitest-environment happy-dom
import { act, cleanup, renderHook } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import type { Media } from '../../services/media/Media';
import { mediaCacheService } from '../../services/mediaCacheService';
import { useTVStore } from '../../stores/tv/tvStore';
import { useAppLoading } from './useAppLoading';

vi.mock('./initializeApp', () => ({ initializeApp: () => new Promise(() => undefined) }));

const media: Media = { id: 'a', type: 'image' };

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  cleanup();
  useTVStore.setState(useTVStore.getInitialState(), true);
  vi.useRealTimers();
});

const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

test.each([
  ['of a new screen', { cached: [], hasLogin: false, ms: 500 }],
  ['of a screen that has lost its account', { cached: [media], hasLogin: false, ms: 200 }],
  ['of a start that hangs', { cached: [media], hasLogin: true, ms: 6000 }],
])('the splash %s', async (_, { cached, hasLogin, ms }) => {
  vi.spyOn(mediaCacheService, 'getCachedMediaList').mockResolvedValue(cached);
  useTVStore.setState({ loadPersistedAuthData: async () => hasLogin });
  const { result } = renderHook(() => useAppLoading());
  await pass(ms - 1);
  expect(result.current.isLoading).toBe(true);
  await pass(1);
  expect(result.current.isLoading).toBe(false);
});

test('the splash goes as soon as the playlist is there, and doesn’t come back', async () => {
  useTVStore.setState({ loadPersistedAuthData: async () => true });
  const { result } = renderHook(() => useAppLoading());
  await pass(20);
  act(() => useTVStore.setState({ medias: [media] }));
  expect(result.current.isLoading).toBe(false);
  act(() => useTVStore.setState({ medias: [] }));
  expect(result.current.isLoading).toBe(false);
});
