/*
 * Gathers the panels and signs for technicians in one layer over the whole screen. Combo progress
 * and maintenance mode are read here and handed down, while the network and USB panels get no
 * props. The network panel has an error boundary of its own, so its crash leaves the others
 * standing; progress and maintenance sign share a second one, and vanish together if either fails.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { getLogger } from '../../services/logging/getLogger';
import { useComboProgress } from '../../services/remoteControl/comboProgress';
import { useNetworkSettingsStore } from '../../stores/networkSettingsStore';
import { ErrorBoundary } from '../boundaries/ErrorBoundary';
import { MaintenanceModeIndicator } from '../maintenance/MaintenanceModeIndicator';
import { useMaintenanceMode } from '../maintenance/useMaintenanceMode';
import NetworkSettingsModal from '../network/NetworkSettingsModal';
import { USBDisconnectedOverlay, USBFeatureWrapper, USBPlaylistModal } from '../usb/usbComponents';
import { AdminComboProgressOverlay } from './AdminComboProgressOverlay';

const log = getLogger('lifecycle');

/** What a technician sees who has nothing but the remote control. It lies above the screens, and outlives their crashes. */
export function AdminOverlays() {
  const combos = useComboProgress((state) => state.combos);
  const isTopTaken = useComboProgress((state) => state.isTopTaken);
  const maintenance = useMaintenanceMode();
  // Serves as the key of the network panel's boundary, not as a statistic.
  const [crashes, setCrashes] = useState(0);
  // Made anew at each render, so it adds to the current count.
  const handlePanelError = (error: Error) => {
    log.warn('NetworkSettingsModal error - feature may be unavailable', { error: error.message });
    // The next opening gets a new panel.
    useNetworkSettingsStore.getState().reset();
    // A changed key, say 1 after 0, makes React drop the failed boundary and mount a fresh one.
    // Under the old key it would go on showing its fallback, which is nothing.
    setCrashes(crashes + 1);
  };
  // The layer itself takes no touches, only its children do; otherwise it would block the screens
  // beneath.
  return (
    <View style={[StyleSheet.absoluteFill, styles.top]}>
      <ErrorBoundary key={crashes} enableAutoRecovery={false} fallback={null} onError={handlePanelError}>
        <NetworkSettingsModal />
      </ErrorBoundary>
      <USBFeatureWrapper>
        <USBPlaylistModal />
        <USBDisconnectedOverlay />
      </USBFeatureWrapper>
      <ErrorBoundary enableAutoRecovery={false} fallback={null}>
        <AdminComboProgressOverlay combos={combos} isAtBottom={isTopTaken} />
        <MaintenanceModeIndicator state={maintenance} />
      </ErrorBoundary>
    </View>
  );
}

// The splash lies above the other screens too.
const styles = StyleSheet.create({ top: { zIndex: 2, pointerEvents: 'box-none' } });
