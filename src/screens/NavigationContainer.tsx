import type { ComponentType, ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { ErrorBoundary } from '../components/boundaries/ErrorBoundary';
import { MediaErrorBoundary } from '../components/boundaries/MediaErrorBoundary';
import { PairingErrorBoundary } from '../components/boundaries/PairingErrorBoundary';
import { ConnectionStatusBar } from '../components/ConnectionStatusBar';
import { UpdateOverlays } from '../components/updates/UpdateOverlays';
import { VersionIndicator } from '../components/VersionIndicator';
import { COLORS } from '../constants/colorPalettes';
import type { AppCoreState } from '../hooks/app/useTVAppCore';
import { getLogger } from '../services/logging/getLogger';
import { selectShowConnectionStatus, useDebugStore } from '../stores/debugStore';
import { showsContent, type View as ShownView } from '../stores/shownView';
import { selectIsShuttingDown, useTVStore } from '../stores/tv/tvStore';
import { LockScreen } from './LockScreen';
import { MediaScreen } from './media/MediaScreen';
import { PairingContainer } from './pairing/PairingContainer';

const log = getLogger('lifecycle');

const tellError = (text: string) => (error: Error) => log.error(text, { error: error.message });

const reconnect = (reason: string) =>
  useTVStore.getState().requestReconnect(reason, { immediate: true, cooldownMs: 1000 });
const reconnectPlayer = () => reconnect('media_auto_recovery');
const reconnectPairing = () => {
  log.info('Attempting reconnection after pairing error');
  reconnect('pairing_screen_reconnect');
};

interface ViewProps {
  appState: AppCoreState;
}

/** What draws each view, within boundaries of its own. */
const VIEWS: Readonly<Record<ShownView, ComponentType<ViewProps>>> = {
  locked: Locked,
  welcome: Pairing,
  local: Pairing,
  pairing: Pairing,
  media: Playlist,
  price_table: Pairing,
  editor: Pairing,
};

/** Shows the one view for the player's state, and what may lie over it. */
export function NavigationContainer({ appState }: ViewProps) {
  const Shown = VIEWS[appState.view];
  const showConnectionStatus = useDebugStore(selectShowConnectionStatus);
  return (
    <View style={styles.root} collapsable={false}>
      <Shown appState={appState} />
      {appState.currentMedia === null && !showsContent(appState.view) ? (
        <Extra onError={tellError('Version display error')}>
          <VersionIndicator />
        </Extra>
      ) : null}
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
      <Extra onError={tellError('Update header error')}>
        <UpdateOverlays />
      </Extra>
    </View>
  );
}

/** Once it can't be drawn it stays away: the screen below matters more. */
function Extra(props: { children: ReactNode; onError?: (error: Error) => void }) {
  return <ErrorBoundary {...props} enableAutoRecovery={false} fallback={null} />;
}

function Locked() {
  const isShuttingDown = useTVStore(selectIsShuttingDown);
  return isShuttingDown ? null : (
    <ErrorBoundary maxRetries={3} onError={tellError('Lock screen error')}>
      <LockScreen />
    </ErrorBoundary>
  );
}

function Playlist({ appState }: ViewProps) {
  const { currentMedia } = appState;
  return (
    <MediaErrorBoundary
      mediaId={currentMedia?.id}
      mediaTitle={currentMedia?.title}
      onError={tellError('Media screen error')}
      onSkipMedia={() => useTVStore.getState().nextMedia()}
    >
      <MediaScreen
        medias={appState.medias}
        currentMedia={currentMedia}
        isHeld={appState.isHeld}
        onMediaEnd={appState.handleMediaEndCallback}
        onMediaStart={appState.handleMediaStartCallback}
        onError={appState.handleMediaErrorCallback}
        isOffline={appState.isOffline}
        isLoadingMedias={appState.isLoadingMedias}
        hasTimedOut={appState.mediaLoadingTimedOut}
        onRetry={appState.handleMediaRetry}
        onForceReconnect={reconnectPlayer}
        isAllOutOfSchedule={appState.isAllOutOfSchedule}
        onVideoPositionAdvance={appState.resetStallTimer}
      />
    </MediaErrorBoundary>
  );
}

function Pairing() {
  return (
    <PairingErrorBoundary onError={tellError('Pairing screen error')} onReconnect={reconnectPairing}>
      <PairingContainer />
    </PairingErrorBoundary>
  );
}

const styles = StyleSheet.create({ root: { flex: 1, backgroundColor: COLORS.BACKGROUND } });
