import { typedGlobal } from '../../lib/typedGlobal';
import { appCapabilities } from '../../services/device/appCapabilities';
import {
  enterMaintenanceMode,
  exitMaintenanceMode,
  isMaintenanceModeActive,
} from '../../services/deviceControl/maintenanceMode';
import { getLogger } from '../../services/logging/getLogger';
import type { TVEventMonitor } from '../../services/remoteControl/TVEventMonitor';
import { useDebugStore } from '../debugStore';
import { useSettingsBlockStore } from '../settingsBlockStore';
import { launchSettings } from './hiddenSequences';
import { networkSettingsCombo, usbPlaylistCombo } from './modalCombos';

const log = getLogger('tv-event-monitor');

/** What the sequences do, for whoever has a debugger in the place of a remote control. */
export function installDebugFunctions(monitor: TVEventMonitor): void {
  const toggleConnectionStatus = () => useDebugStore.getState().toggleConnectionStatus();
  const blocking = () => useSettingsBlockStore.getState();
  const saying =
    <T>(text: string, act: () => T) =>
    () => {
      log.info(text);
      return act();
    };
  Object.assign(typedGlobal, {
    activateUpdateSequence: saying('Force activating update sequence', () =>
      monitor.forceActivateSequence('reinstall-app'),
    ),
    activatePreviousMediaSequence: saying('Force activating previous media sequence', () =>
      monitor.forceActivateSequence('previous-media'),
    ),
    activateNextMediaSequence: saying('Force activating next media sequence', () =>
      monitor.forceActivateSequence('next-media'),
    ),
    activateSystemSettingsCombo: saying('Force activating system settings combo', () =>
      launchSettings('openSystemSettings (forced) result', 'Failed to force open system settings'),
    ),
    activateDebugCombo: saying('Force activating debug combo sequence', toggleConnectionStatus),
    activateNetworkCombo: saying('Force activating network settings combo', networkSettingsCombo.open),
    activateUSBCombo: saying('Force activating USB playlist combo', usbPlaylistCombo.open),
    toggleConnectionStatusBar: toggleConnectionStatus,
    openNetworkSettings: networkSettingsCombo.openModal,
    openUSBPlaylist: usbPlaylistCombo.openModal,
    blockSystemSettings: () => blocking().blockSystemSettings(),
    unblockSystemSettings: () => blocking().unblockSystemSettings(),
    enableSettingsBlocking: () => blocking().enableBlocking(),
    disableSettingsBlocking: () => blocking().disableBlocking(),
    enterMaintenanceMode: (durationMs?: number) =>
      enterMaintenanceMode({
        source: 'manual',
        reason: 'qa_global',
        ...(durationMs !== undefined && { durationMs }),
      }),
    exitMaintenanceMode: () => exitMaintenanceMode('qa_global'),
    isMaintenanceModeActive,
    getAppCapabilities: () => appCapabilities.getCapabilities(),
    getCapabilitiesInfo: () => appCapabilities.getCapabilitiesInfo(),
    isFeatureAvailable: appCapabilities.isFeatureAvailable.bind(appCapabilities),
  } satisfies Partial<typeof typedGlobal>);
}
