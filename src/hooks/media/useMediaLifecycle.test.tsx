// @vitest-environment happy-dom
import { act, cleanup, renderHook } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import type { Media } from '../../services/media/Media';
import { MediaTracking } from '../../services/proofOfPlay/MediaTracking';
import { useTVStore } from '../../stores/tv/tvStore';
import { useMediaLifecycle } from './useMediaLifecycle';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

const film: Media = { id: 'film', type: 'video', url: 'https://loja.tv/f.mp4', duration: 10 };
const picture: Media = { id: 'picture', type: 'image', url: 'https://loja.tv/p.jpg', displayDuration: 10 };

/**
 * Mounts the hook with the film as its first item and a tracking of its own, which writes each
 * proof of play as id and seconds, such as 'film 4'.
 */
function start() {
  const plays: string[] = [];
  const tracking = new MediaTracking(
    () => [film, picture],
    { tvId: 'tv', userId: 'u', isAuthenticated: true },
    {
      metrics: { enqueue: ({ mediaId, viewTimeSec }) => void plays.push(`${mediaId} ${viewTimeSec}`) },
      health: { enqueue: () => undefined },
    },
  );
  // Being unconnected makes a start return right after the tracking, so no message to the
  // dashboard is built.
  const owner = {
    activity: { operationalState: 'PLAYING', currentMediaId: 'film', isPlaying: true },
    isAuthenticated: true,
    isConnected: false,
    refreshCurrentMedia: () => undefined,
    refreshMediasNow: async () => undefined,
    send: () => true,
  };
  const { result, rerender } = renderHook(
    (currentMedia: Media) =>
      useMediaLifecycle({
        enabled: true,
        authenticated: true,
        currentMedia,
        isHeld: false,
        navigateToNextMedia: () => undefined,
        tracking,
        owner,
      }),
    { initialProps: film },
  );
  /** The store counts the showings. */
  const show = (media: Media) => {
    // The number has to rise before the start is signalled, since a start under the number that is
    // tracked already is ignored as a duplicate. The change also ends the showing before it.
    act(() => useTVStore.setState((state) => ({ playbackRefreshNonce: state.playbackRefreshNonce + 1 })));
    rerender(media);
    result.current.handleMediaStartCallback();
  };
  const pass = (seconds: number) => act(() => void vi.advanceTimersByTime(seconds * 1000));
  return { plays, show, pass, begin: () => result.current.handleMediaStartCallback() };
}

test('a film that waits for an update is not reported as playing, a picture goes on', () => {
  const { plays, show, pass, begin } = start();
  const fetchUpdate = (isOTADownloading: boolean) => act(() => useTVStore.setState({ isOTADownloading }));
  begin();
  pass(4);
  // Ends the film's showing at 4 seconds. The 5 that follow are spent waiting and count for
  // nothing, until begin starts a new one that lasts 6.
  fetchUpdate(true);
  pass(5);
  fetchUpdate(false);
  begin();
  pass(6);
  show(picture);
  fetchUpdate(true);
  pass(10);
  // Ends the picture at 10 seconds, as the update didn't pause it. The film's own start is refused
  // while the update is fetched, so it adds no entry.
  show(film);
  fetchUpdate(false);
  expect(plays).toEqual(['film 4', 'film 6', 'picture 10']);
});

test('an item that follows itself has two proofs of play, and one that is told of twice has one', () => {
  const { plays, show, pass, begin } = start();
  show(film);
  pass(10);
  // Still the same showing number, so this second signal neither ends the showing nor starts
  // another.
  begin();
  // Only the new number tells this showing from the last, as the media is the same object.
  show(film);
  pass(10);
  show(picture);
  expect(plays).toEqual(['film 10', 'film 10']);
});
