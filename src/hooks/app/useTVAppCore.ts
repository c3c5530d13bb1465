import { useEffect } from 'react';

import { getLogger } from '../../services/logging/getLogger';
import { computePlaylistShape } from '../../services/player/playlistShape';
import { setPlaylistVisible } from '../../services/proofOfPlay/visualMediaTracker';
import { useLocalModeStore } from '../../stores/localModeStore';
import {
  selectAuthenticated,
  selectConfigMode,
  selectConnected,
  selectIsScreenLocked,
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
import { chooseScreen, isAllOutOfSchedule } from './screenState';
import { useAppInitialization } from './useAppInitialization';
import { useAppLifecycleWebSocket } from './useAppLifecycleWebSocket';
import { useAppLoading } from './useAppLoading';
import { useConnectionHandling } from './useConnectionHandling';
import { useNetworkReconnectionMonitor } from './useNetworkReconnectionMonitor';
import { useNetworkStatus } from './useNetworkStatus';
import { useOfflineFirstFallback } from './useOfflineFirstFallback';

const log = getLogger('lifecycle');

/** Switches on what runs for as long as the application is shown, and tells what it shows. */
export function useTVAppCore() {
  const initializationComplete = useAppInitialization();
  const loadingState = useAppLoading();
  const networkStatus = useNetworkStatus();
  useNetworkReconnectionMonitor(networkStatus.isInternetReachable);
  useConnectionHandling();
  useAppLifecycleWebSocket();
  useTokenRefresh();
  useUpdateManagerActions();
  useScheduledReload();

  const isLocked = useTVStore(selectIsScreenLocked);
  const authenticated = useTVStore(selectAuthenticated);
  const connected = useTVStore(selectConnected);
  const configMode = useTVStore(selectConfigMode);
  const rawMedias = useTVStore(({ _rawMedias }) => _rawMedias);
  const medias = useMedias();
  const currentMedia = useCurrentMedia();
  const mode = useLocalModeStore((state) => (state.hydrated ? state.mode : 'account'));
  const isUSBPlaylistActive = useUSBPlaylistStore(selectIsPlaylistActive);
  const isInBackground = useIsInBackground();

  const activeCount = medias.length;
  const facts = { isLocked, mode, authenticated, connected, configMode, activeCount, rawMedias };
  const screen = chooseScreen(facts);
  const isHeld = screen !== 'media' || isUSBPlaylistActive || isInBackground;
  useEffect(() => log.info('Screen state changed', { screen, configMode }), [screen, configMode]);
  useEffect(() => setPlaylistVisible(screen === 'media'), [screen]);

  const playback = useMediaLifecycle({
    enabled: initializationComplete,
    authenticated,
    currentMedia,
    isHeld,
    navigateToNextMedia: nextMedia,
  });
  const stallWatchdog = useMediaStallWatchdog({
    currentMediaId: currentMedia?.id,
    currentMediaDuration: currentMedia?.duration,
    onStall: nextMedia,
    enabled: !isHeld && activeCount > 0 && !computePlaylistShape(medias).isSingleImage,
  });
  const { mediaLoadingTimedOut, handleMediaRetry } = useOfflineFirstFallback(activeCount, connected);

  return {
    loadingState,
    networkStatus,
    screen,
    isAllOutOfSchedule: isAllOutOfSchedule(facts),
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
