import { useEffect, useState } from 'react';

import { getLogger } from '../../services/logging/getLogger';
import { computePlaylistShape } from '../../services/player/playlistShape';
import { useLocalModeStore } from '../../stores/localModeStore';
import {
  selectAuthenticated,
  selectConfigMode,
  selectConnected,
  selectTvState,
  useCurrentMedia,
  useMedias,
  useTVStore,
} from '../../stores/tv/tvStore';
import { selectIsPlaylistActive, useUSBPlaylistStore } from '../../stores/usbPlaylistStore';
import { useIsInBackground } from '../media/useIsInBackground';
import { useMediaLifecycle } from '../media/useMediaLifecycle';
import { useMediaStallWatchdog } from '../media/useMediaStallWatchdog';
import { useScheduledReload, useUpdateManagerActions } from '../useUpdateManager';
import { useTokenRefresh } from '../useTokenRefresh';
import { initializeApp } from './initializeApp';
import { chooseScreen, isAllOutOfSchedule } from './screenState';
import { useAppLifecycleWebSocket } from './useAppLifecycleWebSocket';
import { useAppLoading } from './useAppLoading';
import { useNetworkReconnectionMonitor } from './useNetworkReconnectionMonitor';
import { useNetworkStatus } from './useNetworkStatus';
import { useOfflineFirstFallback } from './useOfflineFirstFallback';

const log = getLogger('lifecycle');

/** Switches on what runs for as long as the application is shown, and tells what it shows. */
export function useTVAppCore() {
  const isInitialized = useInitialization();
  const loadingState = useAppLoading(isInitialized);
  const networkStatus = useNetworkStatus();
  useNetworkReconnectionMonitor(networkStatus.isInternetReachable);
  useAppLifecycleWebSocket();
  useTokenRefresh();
  useUpdateManagerActions();
  useScheduledReload();

  const authenticated = useTVStore(selectAuthenticated);
  const connected = useTVStore(selectConnected);
  const tvState = useTVStore(selectTvState);
  const configMode = useTVStore(selectConfigMode);
  const rawMedias = useTVStore(({ _rawMedias }) => _rawMedias);
  const medias = useMedias();
  const currentMedia = useCurrentMedia();
  const mode = useLocalModeStore((state) => (state.hydrated ? state.mode : 'account'));
  const isUSBPlaylistActive = useUSBPlaylistStore(selectIsPlaylistActive);
  const isInBackground = useIsInBackground();

  const activeCount = medias.length;
  const facts = { mode, authenticated, connected, tvState, configMode, activeCount, rawMedias };
  const screen = chooseScreen(facts);
  const isPlaying = screen === 'media' && activeCount > 0 && !isUSBPlaylistActive && !isInBackground;
  useEffect(() => log.info('Screen state changed', { screen, configMode }), [screen, configMode]);

  const playback = useMediaLifecycle({
    enabled: isInitialized,
    authenticated,
    currentMedia,
    isHeld: isUSBPlaylistActive || isInBackground,
    navigateToNextMedia: nextMedia,
  });
  const stallWatchdog = useMediaStallWatchdog({
    currentMediaId: currentMedia?.id,
    currentMediaDuration: currentMedia?.duration,
    onStall: nextMedia,
    enabled: authenticated && isPlaying && !computePlaylistShape(medias).isSingleImage,
  });
  const { mediaLoadingTimedOut, handleMediaRetry } = useOfflineFirstFallback(activeCount, connected);

  return {
    loadingState,
    networkStatus,
    screen,
    isAllOutOfSchedule: isAllOutOfSchedule(facts),
    medias,
    currentMedia,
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

let initialization: Promise<void> | null = null;

/** Once for each run of the logic, however often the root is drawn anew. */
function useInitialization(): boolean {
  const [isInitialized, setInitialized] = useState(false);
  useEffect(() => {
    if (!initialization) {
      log.info('APP_START');
      initialization = initializeApp();
    }
    void initialization.then(() => setInitialized(true));
  }, []);
  return isInitialized;
}
