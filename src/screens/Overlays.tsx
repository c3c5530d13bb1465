import { type ComponentType, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { ErrorBoundary } from '../components/boundaries/ErrorBoundary';
import { ConnectionStatusBar } from '../components/ConnectionStatusBar';
import { MaintenanceModeIndicator } from '../components/maintenance/MaintenanceModeIndicator';
import { useMaintenanceMode } from '../components/maintenance/useMaintenanceMode';
import NetworkSettingsModal from '../components/network/NetworkSettingsModal';
import { AdminComboProgressOverlay } from '../components/remoteControl/AdminComboProgressOverlay';
import { UpdateOverlays } from '../components/updates/UpdateOverlays';
import { USBDisconnectedOverlay, USBFeatureWrapper, USBPlaylistModal } from '../components/usb/usbComponents';
import { VersionIndicator } from '../components/VersionIndicator';
import { CROPPED_EDGE } from '../constants/picture';
import { useNetworkStatus } from '../hooks/app/useNetworkStatus';
import { useShownView } from '../hooks/app/useShownView';
import { type Fit, useFittedStyles } from '../hooks/useFittedStyles';
import { getLogger } from '../services/logging/getLogger';
import { useComboProgress } from '../services/remoteControl/comboProgress';
import { selectShowConnectionStatus, useDebugStore } from '../stores/debugStore';
import { useNetworkSettingsStore } from '../stores/networkSettingsStore';
import { showsContent } from '../stores/shownView';
import { selectConnected, selectReconnectAttempts, useCurrentMedia, useTVStore } from '../stores/tv/tvStore';

const log = getLogger('lifecycle');

interface Overlay {
  corner: Corner;
  /** Where it goes while the update header's buttons are in its corner. */
  besideButtons?: Corner;
  Component: ComponentType<{ onButtons: (areShown: boolean) => void }>;
  /** It says something of the view below. The others are for a technician, who needs them also when there is none. */
  needsView?: true;
  /** What the log says when it can't be drawn. */
  failure?: string;
}

/** What can lie over a view, the topmost last. */
const OVERLAYS: readonly Overlay[] = [
  { corner: 'margin', Component: Version, needsView: true, failure: 'Version display error' },
  { corner: 'top', Component: ConnectionStatus, needsView: true },
  { corner: 'top', Component: UpdateOverlays, needsView: true, failure: 'Update header error' },
  { corner: 'everywhere', Component: NetworkSettings },
  { corner: 'everywhere', Component: Sticks },
  { corner: 'topRight', besideButtons: 'bottomRight', Component: HiddenSequences },
  { corner: 'bottomLeft', Component: Maintenance },
];

/** It lies above the screens, and outlives their crashes. */
export function Overlays({ hasView }: { hasView: boolean }) {
  const styles = useFittedStyles(createStyles);
  const [hasButtons, setHasButtons] = useState(false);
  return (
    <View style={styles.layer}>
      {OVERLAYS.map(({ corner, besideButtons = corner, Component, needsView, failure }, index) =>
        hasView || !needsView ? (
          // Once it can't be drawn it stays away: the screen below matters more.
          <ErrorBoundary
            key={index}
            enableAutoRecovery={false}
            fallback={null}
            onError={({ message }) => failure && log.error(failure, { error: message })}
          >
            <View style={styles[hasButtons ? besideButtons : corner]}>
              <Component onButtons={setHasButtons} />
            </View>
          </ErrorBoundary>
        ) : null,
      )}
    </View>
  );
}

function Version() {
  const isIdle = useCurrentMedia() === null;
  const view = useShownView();
  return isIdle && !showsContent(view) ? <VersionIndicator /> : null;
}

function ConnectionStatus() {
  const isWanted = useDebugStore(selectShowConnectionStatus);
  const isConnected = useTVStore(selectConnected);
  const reconnectAttempts = useTVStore(selectReconnectAttempts);
  const network = useNetworkStatus();
  return isWanted ? (
    <ConnectionStatusBar
      isWebSocketConnected={isConnected}
      isInternetConnected={network.isConnected}
      isInternetReachable={network.isInternetReachable}
      networkType={network.type}
      reconnectAttempts={reconnectAttempts}
    />
  ) : null;
}

function NetworkSettings() {
  const [crashes, setCrashes] = useState(0);
  const handleError = (error: Error) => {
    log.warn('NetworkSettingsModal error - feature may be unavailable', { error: error.message });
    // The next opening gets a new panel.
    useNetworkSettingsStore.getState().reset();
    setCrashes(crashes + 1);
  };
  return (
    <ErrorBoundary key={crashes} enableAutoRecovery={false} fallback={null} onError={handleError}>
      <NetworkSettingsModal />
    </ErrorBoundary>
  );
}

function Sticks() {
  return (
    <USBFeatureWrapper>
      <USBPlaylistModal />
      <USBDisconnectedOverlay />
    </USBFeatureWrapper>
  );
}

function HiddenSequences() {
  return <AdminComboProgressOverlay combos={useComboProgress((state) => state.combos)} />;
}

function Maintenance() {
  return <MaintenanceModeIndicator state={useMaintenanceMode()} />;
}

type Corner = Exclude<keyof ReturnType<typeof createStyles>, 'layer'>;

function createStyles(fit: Fit) {
  const row = {
    position: 'absolute',
    left: CROPPED_EDGE,
    right: CROPPED_EDGE,
    pointerEvents: 'box-none',
  } as const;
  const everywhere = { ...StyleSheet.absoluteFill, pointerEvents: 'box-none' } as const;
  return StyleSheet.create({
    // Above the picture with which a start begins, too, which is drawn later.
    layer: { ...everywhere, zIndex: 1 },
    everywhere,
    top: { ...row, top: CROPPED_EDGE },
    topRight: { ...row, top: CROPPED_EDGE, alignItems: 'flex-end' },
    // On an upright screen, the sign for maintenance takes most of the last row.
    bottomRight: { ...row, bottom: CROPPED_EDGE, marginBottom: fit(84), alignItems: 'flex-end' },
    bottomLeft: { ...row, bottom: CROPPED_EDGE, alignItems: 'flex-start' },
    // The pairing screen leaves it free.
    margin: { ...row, left: 0, right: 0, bottom: fit(10) },
  });
}
