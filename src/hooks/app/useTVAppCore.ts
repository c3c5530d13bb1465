/*
 * Starts the hooks that a running screen needs, and joins their results with the stores' state
 * into one object for whoever draws it. The shown view and the background decide whether the
 * playlist is held; the lifecycle turns that into a pause, and a pause switches the stall watchdog
 * off. A stall and the normal end of an item both move on through the store's nextMedia.
 */
import { useEffect } from 'react';

import { getLogger } from '../../services/logging/getLogger';
import { computePlaylistShape } from '../../services/player/playlistShape';
import { isAllOutOfSchedule } from '../../stores/shownView';
import {
  selectAuthenticated,
  selectConnected,
  selectRawMedias,
  useCurrentMedia,
  useMedias,
  useTVStore,
} from '../../stores/tv/tvStore';
import { useIsInBackground } from '../media/useIsInBackground';
import { useMediaLifecycle } from '../media/useMediaLifecycle';
import { useMediaStallWatchdog } from '../media/useMediaStallWatchdog';
import { useAppInitialization } from './useAppInitialization';
import { useAppLoading } from './useAppLoading';
import { useConnectionHandling } from './useConnectionHandling';
import { useOfflineFirstFallback } from './useOfflineFirstFallback';
import { useOpeningPicture } from './useOpeningPicture';
import { useShownView } from './useShownView';

const log = getLogger('lifecycle');

/** Switches on what runs for as long as the application is shown, and tells what it shows. */
export function useTVAppCore() {
  const initializationComplete = useAppInitialization();
  const { loadingState, showPicture } = useAppLoading();
  useConnectionHandling();
  const authenticated = useTVStore(selectAuthenticated);
  const connected = useTVStore(selectConnected);
  const rawMedias = useTVStore(selectRawMedias);
  const medias = useMedias();
  const currentMedia = useCurrentMedia();
  const view = useShownView();
  const isInBackground = useIsInBackground();

  const activeCount = medias.length;
  const isHeld = view !== 'media' || isInBackground;
  useEffect(() => log.info('Screen state changed', { view }), [view]);

  const { isPaused, ...playback } = useMediaLifecycle({
    enabled: initializationComplete,
    authenticated,
    currentMedia,
    isHeld,
    navigateToNextMedia: nextMedia,
  });
  // A duration of 0 falls through to the one in the metadata; if that is missing or no number, NaN
  // becomes undefined. The watch is off during a pause, without items and for a single image, so
  // none of these leads to nextMedia.
  const stallWatchdog = useMediaStallWatchdog({
    currentMediaId: currentMedia?.id,
    currentMediaDuration: currentMedia?.duration || Number(currentMedia?.metadata?.duration) || undefined,
    onStall: nextMedia,
    enabled: !isPaused && activeCount > 0 && !computePlaylistShape(medias).isSingleImage,
  });
  const { mediaLoadingTimedOut, handleMediaRetry } = useOfflineFirstFallback(
    activeCount,
    connected && authenticated,
  );
  // With 0 active of 3 raw items that aren't all out of schedule, isFetching holds: loading stays
  // on and the timeout is hidden, however long it takes.
  const isOutOfSchedule = isAllOutOfSchedule({ activeCount, rawMedias });
  // Files that are on their way can take longer than anybody's patience.
  const isFetching = activeCount === 0 && rawMedias.length > 0 && !isOutOfSchedule;
  // Undefined means that loading goes on, null that there is no item to show or that another view
  // has the screen.
  useOpeningPicture(loadingState.isLoading ? undefined : view === 'media' ? currentMedia : null);

  return {
    loadingState,
    view,
    isAllOutOfSchedule: isOutOfSchedule,
    medias,
    currentMedia,
    isHeld,
    isOffline: !connected,
    isLoadingMedias: activeCount === 0 && (isFetching || !mediaLoadingTimedOut),
    mediaLoadingTimedOut: mediaLoadingTimedOut && !isFetching,
    handleMediaRetry,
    handlePictureCallback: showPicture,
    resetStallTimer: stallWatchdog.resetTimer,
    ...playback,
  };
}

export type AppCoreState = ReturnType<typeof useTVAppCore>;

/**
 * Outside the hook its identity stays the same between renders, and it reads the store at the
 * moment of the call.
 */
const nextMedia = () => useTVStore.getState().nextMedia();
