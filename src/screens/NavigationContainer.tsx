/*
 * Draws the view named by `appState.view`, and lays the USB playlist over it while one is active.
 * The state comes down as one object, and the playlist's callbacks pass through unchanged to the
 * media screen. What is wanted only at some moment, such as the next item or a new connection, is
 * taken from the TV store at that moment instead of by subscription. Views stand within error
 * boundaries, so that a failing one is logged under its own text; depending on the view, the
 * boundary can also skip the item or ask to reconnect.
 */
import type { ComponentType, ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { ErrorBoundary } from '../components/boundaries/ErrorBoundary';
import { MediaErrorBoundary } from '../components/boundaries/MediaErrorBoundary';
import { PairingErrorBoundary } from '../components/boundaries/PairingErrorBoundary';
import { PlayerRecoveryBoundary } from '../components/boundaries/PlayerRecoveryBoundary';
import { USBFeatureWrapper, USBIndicator, USBMediaPlayer } from '../components/usb/usbComponents';
import { RotatedScreen } from '../components/RotatedScreen';
import { COLORS } from '../constants/colorPalettes';
import type { AppCoreState } from '../hooks/app/useTVAppCore';
import { getLogger } from '../services/logging/getLogger';
import type { View as ShownView } from '../stores/shownView';
import {
  selectIsShuttingDown,
  selectPriceTableCacheExpired,
  selectTvId,
  useTVStore,
} from '../stores/tv/tvStore';
import {
  selectIsPlaylistActive,
  selectIsPlaylistSeen,
  useUSBPlaylistStore,
} from '../stores/usbPlaylistStore';
import { LayoutPlayerPage } from './layout/LayoutPlayerPage';
import { LocalModeHome } from './local/LocalModeHome';
import { LockScreen } from './LockScreen';
import { MediaScreen } from './media/MediaScreen';
import { PairingContainer } from './pairing/PairingContainer';
import { PriceTablePage } from './priceTable/PriceTablePage';
import { WelcomeContainer } from './welcome';

const log = getLogger('lifecycle');

/**
 * Takes the text first and gives back the handler, so that each boundary can name its screen. Only
 * the error's message reaches the log, not its stack.
 */
const tellError = (text: string) => (error: Error) => log.error(text, { error: error.message });

/**
 * Reads the store when called, not through a hook, because boundaries call it outside of
 * rendering. The reason tells the callers apart.
 */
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

/** What draws each view, within boundaries of its own. Content turns as the screen hangs. */
const VIEWS: Readonly<Record<ShownView, ComponentType<ViewProps>>> = {
  // It has a place of its own, over all of these.
  usb: () => null,
  locked: Locked,
  welcome: Welcome,
  local: LocalMedia,
  // The menu brings its player along.
  local_player: LocalMedia,
  pairing: Pairing,
  media: turned(Playlist),
  price_table: PriceTable,
  editor: turned(EditorLayout),
};

/** Shows the one view for the player's state. */
export function NavigationContainer({ appState }: ViewProps) {
  // Two views with different components share nothing: React unmounts the old one together with
  // its boundaries and what they had counted. `local` and `local_player` have the same component,
  // so going from one to the other keeps it mounted.
  const Shown = VIEWS[appState.view];
  return (
    <View style={styles.root} collapsable={false}>
      <Shown appState={appState} />
      <USBPlaylist appState={appState} />
    </View>
  );
}

/** The screen goes on with what it shows until the stick has a picture, which it may never have. */
function USBPlaylist({ appState }: ViewProps) {
  const isUSBPlaylistActive = useUSBPlaylistStore(selectIsPlaylistActive);
  const isSeen = useUSBPlaylistStore(selectIsPlaylistSeen);
  // The player is mounted as soon as the playlist is active, before it is seen, since it has to
  // draw to have a picture at all. Until then the layer is nearly transparent and lets touches
  // through. The indicator comes in a slot after the player, so its arrival doesn't mount the
  // player anew.
  return isUSBPlaylistActive ? (
    <RotatedScreen style={[StyleSheet.absoluteFill, !isSeen && styles.gettingReady]}>
      <USBFeatureWrapper>
        <USBMediaPlayer onPicture={appState.handlePictureCallback} />
        {isSeen ? <USBIndicator /> : null}
      </USBFeatureWrapper>
    </RotatedScreen>
  ) : null;
}

function Locked() {
  // During a shutdown the boundary goes too, not only the lock screen within it.
  const isShuttingDown = useTVStore(selectIsShuttingDown);
  return isShuttingDown ? null : (
    <ErrorBoundary maxRetries={3} onError={tellError('Lock screen error')}>
      <LockScreen />
    </ErrorBoundary>
  );
}

/**
 * Called while the module loads, once for each view that turns. Called during a render, it would
 * make a new component type each time, and React would mount the content anew. The table above
 * uses these functions before their lines are reached, which works because function declarations
 * are hoisted; as `const` arrows they would throw.
 */
function turned(Shown: ComponentType<ViewProps>): ComponentType<ViewProps> {
  return function Turned(props) {
    return (
      <RotatedScreen>
        <Shown {...props} />
      </RotatedScreen>
    );
  };
}

function Playlist({ appState }: ViewProps) {
  // There may be no current item; the boundary then gets neither id nor title, while the screen is
  // still drawn and can tell of loading, a timeout or an empty schedule.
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
        onPicture={appState.handlePictureCallback}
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

function PriceTable() {
  // Outdated prices don't take the page away: the page is only told of them.
  const isOutdated = useTVStore(selectPriceTableCacheExpired);
  return (
    <Recovering name="Price table">
      <PriceTablePage
        onPageChange={(page) => log.debug('Price table page changed', { page })}
        onError={(error) => log.error('Price table error', { error })}
        cacheExpired={isOutdated}
      />
    </Recovering>
  );
}

function EditorLayout() {
  const tvId = useTVStore(selectTvId);
  return (
    <Recovering name="Editor layout">
      <LayoutPlayerPage tvId={tvId} />
    </Recovering>
  );
}

/** What can't be drawn is tried again and again; a new connection may bring what can. */
function Recovering({ name, children }: { name: string; children: ReactNode }) {
  // The names given here have one space, and `replace` with a string changes just the first.
  // `Price table` becomes `price table` in the log and `price_table` in the reason, as in
  // `price_table_player_recovery`.
  const inText = name.toLowerCase();
  const reconnectFrom = (boundary: string, reason: string) => () => {
    log.info(`${boundary} forcing reconnect in ${inText}`);
    reconnect(`${inText.replace(' ', '_')}_${reason}`);
  };
  // An error in the content reaches the inner boundary first. The outer one gets what the inner
  // one throws itself or passes on. The two log different texts and give different reasons, so a
  // reconnect can be traced to its boundary.
  return (
    <ErrorBoundary
      onError={tellError(`${name} screen error`)}
      onForceReconnect={reconnectFrom('ErrorBoundary', 'error_boundary')}
    >
      <PlayerRecoveryBoundary
        onError={tellError(`Player recovery error in ${inText}`)}
        onForceReconnect={reconnectFrom('PlayerRecoveryBoundary', 'player_recovery')}
      >
        {children}
      </PlayerRecoveryBoundary>
    </ErrorBoundary>
  );
}

function Welcome() {
  return (
    <ErrorBoundary onError={tellError('Welcome screen error')}>
      <WelcomeContainer />
    </ErrorBoundary>
  );
}

/**
 * Serves two entries of the table, and gets no state from above: which of the two views is meant
 * isn't passed on.
 */
function LocalMedia() {
  return (
    <ErrorBoundary onError={tellError('Local media screen error')}>
      <LocalModeHome />
    </ErrorBoundary>
  );
}

/**
 * Its boundary has its own way to reconnect, which writes to the log before it asks the store.
 */
function Pairing() {
  return (
    <PairingErrorBoundary onError={tellError('Pairing screen error')} onReconnect={reconnectPairing}>
      <PairingContainer />
    </PairingErrorBoundary>
  );
}

const styles = StyleSheet.create({
  root: { flex: 1, backgroundColor: COLORS.BACKGROUND },
  // Of what can't be seen at all, no film's first frame may ever be drawn.
  gettingReady: { opacity: 0.01, pointerEvents: 'none' },
});
