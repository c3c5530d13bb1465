import { type ReactNode, useEffect } from 'react';
import { StyleSheet, View } from 'react-native';

import { ErrorBoundary } from '../components/boundaries/ErrorBoundary';
import { MediaErrorBoundary } from '../components/boundaries/MediaErrorBoundary';
import { PairingErrorBoundary } from '../components/boundaries/PairingErrorBoundary';
import { ConnectionStatusBar } from '../components/ConnectionStatusBar';
import { UpdateOverlays } from '../components/updates/UpdateOverlays';
import { VersionIndicator } from '../components/VersionIndicator';
import { COLORS } from '../constants/colorPalettes';
import type { AppCoreState } from '../hooks/app/useTVAppCore';
import { setPlaylistVisible } from '../services/proofOfPlay/visualMediaTracker';
import { selectShowConnectionStatus, useDebugStore } from '../stores/debugStore';
import { selectIsScreenLocked, selectIsShuttingDown, useTVStore } from '../stores/tv/tvStore';
import { LockScreen } from './LockScreen';
import { MediaScreen } from './media/MediaScreen';
import { PairingContainer } from './pairing/PairingContainer';

const reconnect = (reason: string) =>
  useTVStore.getState().requestReconnect(reason, { immediate: true, cooldownMs: 1000 });

/** Shows the one screen for the player's state, each within boundaries of its own. */
export function NavigationContainer({ appState }: { appState: AppCoreState }) {
  const isLocked = useTVStore(selectIsScreenLocked);
  const isShuttingDown = useTVStore(selectIsShuttingDown);
  const showConnectionStatus = useDebugStore(selectShowConnectionStatus);
  const isPlaylistVisible = !isLocked && appState.screen === 'media';
  useEffect(() => {
    setPlaylistVisible(isPlaylistVisible);
    return () => setPlaylistVisible(false);
  }, [isPlaylistVisible]);

  return (
    <View style={styles.root} collapsable={false}>
      {isLocked ? isShuttingDown ? null : <Locked /> : <Screen appState={appState} />}
      {showConnectionStatus ? (
        <Extra>
          <ConnectionStatusBar
            isWebSocketConnected={!appState.isOffline}
            isInternetConnected={appState.networkStatus.isConnected}
            isInternetReachable={appState.networkStatus.isInternetReachable}
            networkType={appState.networkStatus.type}
          />
        </Extra>
      ) : null}
      <Extra>
        <UpdateOverlays />
      </Extra>
    </View>
  );
}

/** Once it can't be drawn it stays away: the screen below matters more. */
function Extra({ children }: { children: ReactNode }) {
  return (
    <ErrorBoundary enableAutoRecovery={false} fallback={null}>
      {children}
    </ErrorBoundary>
  );
}

function Locked() {
  return (
    <ErrorBoundary maxRetries={3}>
      <LockScreen />
    </ErrorBoundary>
  );
}

function Screen({ appState }: { appState: AppCoreState }) {
  if (appState.screen !== 'media') return <Pairing />;
  const { currentMedia } = appState;
  return (
    <MediaErrorBoundary
      mediaId={currentMedia?.id}
      mediaTitle={currentMedia?.title}
      onSkipMedia={() => useTVStore.getState().nextMedia()}
    >
      <MediaScreen
        medias={appState.medias}
        currentMedia={currentMedia}
        onMediaEnd={appState.handleMediaEndCallback}
        onMediaStart={appState.handleMediaStartCallback}
        onError={appState.handleMediaErrorCallback}
        isOffline={appState.isOffline}
        isLoadingMedias={appState.isLoadingMedias}
        hasTimedOut={appState.mediaLoadingTimedOut}
        onRetry={appState.handleMediaRetry}
        onForceReconnect={() => reconnect('media_auto_recovery')}
        isAllOutOfSchedule={appState.isAllOutOfSchedule}
        onVideoPositionAdvance={appState.resetStallTimer}
      />
    </MediaErrorBoundary>
  );
}

/** Also in place of the screens that this player doesn't have yet. */
function Pairing() {
  return (
    <>
      <PairingErrorBoundary onReconnect={() => reconnect('pairing_screen_reconnect')}>
        <PairingContainer />
      </PairingErrorBoundary>
      <Extra>
        <VersionIndicator />
      </Extra>
    </>
  );
}

const styles = StyleSheet.create({ root: { flex: 1, backgroundColor: COLORS.BACKGROUND } });
