import { useEffect } from 'react';

import { getLogger } from '../../services/logging/getLogger';
import { computePlaylistShape } from '../../services/player/playlistShape';
import { isAllOutOfSchedule } from '../../stores/shownView';
import {
  selectAuthenticated,
  selectConnected,
  useCurrentMedia,
  useMedias,
  useTVStore,
} from '../../stores/tv/tvStore';
import { selectIsPlaylistActive, useUSBPlaylistStore } from '../../stores/usbPlaylistStore';
import { useIsInBackground } from '../media/useIsInBackground';
import { useMediaLifecycle } from '../media/useMediaLifecycle';
import { useMediaStallWatchdog } from '../media/useMediaStallWatchdog';
import { useAppInitialization } from './useAppInitialization';
import { useAppLoading } from './useAppLoading';
import { useConnectionHandling } from './useConnectionHandling';
import { useNetworkReconnectionMonitor } from './useNetworkReconnectionMonitor';
import { useNetworkStatus } from './useNetworkStatus';
import { useOfflineFirstFallback } from './useOfflineFirstFallback';
import { useShownView } from './useShownView';

const log = getLogger('lifecycle');

/** Switches on what runs for as long as the application is shown, and tells what it shows. */
export function useTVAppCore() {
  const initializationComplete = useAppInitialization();
  const loadingState = useAppLoading();
  const networkStatus = useNetworkStatus();
  useNetworkReconnectionMonitor(networkStatus.isInternetReachable);
  useConnectionHandling();
  const authenticated = useTVStore(selectAuthenticated);
  const connected = useTVStore(selectConnected);
  const rawMedias = useTVStore(({ _rawMedias }) => _rawMedias);
  const medias = useMedias();
  const currentMedia = useCurrentMedia();
  const view = useShownView();
  const isUSBPlaylistActive = useUSBPlaylistStore(selectIsPlaylistActive);
  const isInBackground = useIsInBackground();

  const activeCount = medias.length;
  const isHeld = view !== 'media' || isUSBPlaylistActive || isInBackground;
  useEffect(() => log.info('Screen state changed', { view }), [view]);

  const { isPaused, ...playback } = useMediaLifecycle({
    enabled: initializationComplete,
    authenticated,
    currentMedia,
    isHeld,
    navigateToNextMedia: nextMedia,
  });
  const stallWatchdog = useMediaStallWatchdog({
    currentMediaId: currentMedia?.id,
    currentMediaDuration: currentMedia?.duration || Number(currentMedia?.metadata?.duration) || undefined,
    onStall: nextMedia,
    enabled: !isPaused && activeCount > 0 && !computePlaylistShape(medias).isSingleImage,
  });
  const { mediaLoadingTimedOut, handleMediaRetry } = useOfflineFirstFallback(activeCount, connected);

  return {
    loadingState,
    networkStatus,
    view,
    isAllOutOfSchedule: isAllOutOfSchedule({ activeCount, rawMedias }),
    medias,
    currentMedia,
    isHeld,
    isOffline: !connected,
    isLoadingMedias: connected && activeCount === 0 && !mediaLoadingTimedOut,
    mediaLoadingTimedOut,
    handleMediaRetry,
    resetStallTimer: stallWatchdog.resetTimer,
    ...playback,
  };
}

export type AppCoreState = ReturnType<typeof useTVAppCore>;

const nextMedia = () => useTVStore.getState().nextMedia();
