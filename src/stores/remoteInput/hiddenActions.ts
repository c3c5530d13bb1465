import { errorText } from '../../lib/errorText';
import { guardedSync } from '../../lib/guarded';
import {
  DEFAULT_MAINTENANCE_WINDOW_MS,
  enterMaintenanceMode,
  exitMaintenanceMode,
  getMaintenanceState,
} from '../../services/deviceControl/maintenanceMode';
import { getLogger } from '../../services/logging/getLogger';
import type { HiddenActions } from '../../services/remoteControl/TVEventMonitor';
import { openSystemSettings } from '../../services/supervision/systemSettingsLauncher';
import { openUpdateHeader } from '../../services/updates/openUpdateHeader';
import { useDebugStore } from '../debugStore';
import type { TVStoreApi } from '../tv/state';
import { useUSBPlaylistStore } from '../usbPlaylistStore';
import { networkSettingsCombo, usbPlaylistCombo } from './modalCombos';

const log = getLogger('tv-event-monitor');

/** What somebody gets who knows the sequences. Each reads its store when it is carried out. */
export const hiddenActions = (store: TVStoreApi): HiddenActions => ({
  openSystemSettings() {
    log.info('SYSTEM SETTINGS COMBO completed - opening system settings');
    void launchSettings(
      'openSystemSettings (combo sequence) result',
      'Failed to open system settings via combo sequence',
    );
  },

  openSystemSettingsByTriplePress() {
    void launchSettings(
      'openSystemSettings (triple press) result',
      'Failed to open system settings via triple press',
    );
  },

  toggleDebugBar() {
    const { showConnectionStatus: current, toggleConnectionStatus } = useDebugStore.getState();
    log.info('Debug combo sequence completed - toggling connection status bar', { current, next: !current });
    toggleConnectionStatus();
  },

  toggleMaintenance() {
    if (getMaintenanceState().active) {
      log.info('MAINTENANCE COMBO completed - DESATIVANDO manutenção (toggle)');
      exitMaintenanceMode('combo_toggle_off');
    } else {
      log.info('MAINTENANCE COMBO completed - ATIVANDO manutenção', {
        durationMs: DEFAULT_MAINTENANCE_WINDOW_MS,
      });
      enterMaintenanceMode({ source: 'combo', reason: 'maintenance_combo' });
    }
  },

  openNetworkSettings: () => networkSettingsCombo.complete(),
  openUSBPlaylist: () => usbPlaylistCombo.complete(),
  checkForUpdates: openUpdateHeader,
  previousMedia: () => step(store, 'previousMedia'),
  nextMedia: () => step(store, 'nextMedia'),
});

export async function launchSettings(resultText: string, failureText: string): Promise<void> {
  try {
    log.info(resultText, { ok: await openSystemSettings() });
  } catch (error) {
    log.error(failureText, { error: errorText(error) });
  }
}

/** In the playlist that is seen. */
function step(store: TVStoreApi, direction: 'previousMedia' | 'nextMedia'): void {
  const usb = useUSBPlaylistStore.getState();
  const name = direction === 'nextMedia' ? 'next' : 'previous';
  guardedSync(log.error, `Failed to navigate to ${name} media`, () => {
    if (usb.isPlaylistActive) usb[direction]();
    else store.getState()[direction]();
    log.info(`${usb.isPlaylistActive ? 'USB' : 'TV'} ${direction}() called successfully`);
  });
}
