// @vitest-environment happy-dom
import { act, cleanup, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import type { AppCoreState } from '../hooks/app/useTVAppCore';
import type { Media } from '../services/media/Media';
import { useTVStore } from '../stores/tv/tvStore';
import type { MediaScreenProps } from './media/MediaScreen';
import { NavigationContainer } from './NavigationContainer';

// Vitest lifts this call above the imports, so the container under test gets the double in place
// of the real screen. The double throws while rendering the item `broken`, and otherwise draws the
// bare title, which `getByText` can find.
vi.mock('./media/MediaScreen', () => ({
  MediaScreen({ currentMedia }: MediaScreenProps) {
    if (currentMedia?.id === 'broken') throw new Error('quebrou');
    return currentMedia?.title;
  },
}));

const media = (id: string): Media => ({
  id,
  title: `Item ${id}`,
  type: 'image',
  url: `https://loja.tv/${id}.jpg`,
});

const playing = (currentMedia: Media): AppCoreState => ({
  loadingState: { isLoading: false, loadingMessage: '', progress: 100, cachedMedias: [], hasError: false },
  view: 'media',
  isAllOutOfSchedule: false,
  medias: [media('broken'), media('good')],
  currentMedia,
  isHeld: false,
  isOffline: false,
  isLoadingMedias: false,
  mediaLoadingTimedOut: false,
  handleMediaRetry: vi.fn(),
  resetStallTimer: vi.fn(),
  handleMediaStartCallback: vi.fn(),
  handleMediaEndCallback: vi.fn(),
  handleMediaErrorCallback: vi.fn(),
  handlePictureCallback: vi.fn(),
});

beforeEach(() => {
  vi.useFakeTimers();
  // React reports an error that a boundary has caught through `console.error` as well; here that
  // error is expected.
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
});
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

test('an item that can’t be drawn gives way to the next one', async () => {
  const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
  const { rerender } = render(<NavigationContainer appState={playing(media('broken'))} />);
  // Replaced only after the first render, which is early enough: the container reads `nextMedia`
  // from the store at the moment it skips.
  useTVStore.setState({
    nextMedia: () => rerender(<NavigationContainer appState={playing(media('good'))} />),
  });
  // The skip has 4.5 s of simulated time in all. Each step runs inside `act`, so that what its
  // timers change is drawn before the next step starts.
  await pass(1500);
  await pass(3000);
  expect(screen.getByText('Item good')).toBeTruthy();
});
