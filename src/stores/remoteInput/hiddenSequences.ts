import { errorText } from '../../lib/errorText';
import { guardedSync } from '../../lib/guarded';
import {
  DEFAULT_MAINTENANCE_WINDOW_MS,
  enterMaintenanceMode,
  exitMaintenanceMode,
  getMaintenanceState,
} from '../../services/deviceControl/maintenanceMode';
import { getLogger } from '../../services/logging/getLogger';
import type { HiddenSequence } from '../../services/remoteControl/TVEventMonitor';
import { openSystemSettings } from '../../services/supervision/systemSettingsLauncher';
import { openUpdateHeader } from '../../services/updates/openUpdateHeader';
import { useDebugStore } from '../debugStore';
import type { TVStoreApi } from '../tv/state';
import { useUSBPlaylistStore } from '../usbPlaylistStore';
import { networkSettingsCombo, usbPlaylistCombo } from './modalCombos';

const log = getLogger('tv-event-monitor');

/** What an operator, who has nothing but the remote control, reaches by it. The progress is shown in this order. */
export const hiddenSequences = (store: TVStoreApi): HiddenSequence[] => [
  {
    id: 'system-settings',
    label: 'Configurações do sistema',
    keys: 'RDLURDDLLU',
    pace: 'slow',
    action: openSettingsByCombo,
  },
  {
    id: 'network-modal',
    label: 'Configurações de rede',
    keys: 'LLLLL',
    action: () => networkSettingsCombo.complete(),
  },
  { id: 'reinstall-app', label: 'Reinstalar app', keys: 'RRRRR', pace: 'strict', action: openUpdateHeader },
  { id: 'debug-bar', label: 'Tarja de debug', keys: 'UULDUL', action: toggleDebugBar },
  { id: 'usb-playlist', label: 'Playlist USB', keys: 'RURDLD', action: () => usbPlaylistCombo.complete() },
  {
    id: 'maintenance',
    label: 'Modo manutenção (ADB)',
    keys: 'ULDDRURL',
    pace: 'slow',
    action: toggleMaintenance,
  },
  { id: 'previous-media', keys: 'UUU', pace: 'strict', action: () => step(store, 'previousMedia') },
  { id: 'next-media', keys: 'DDD', pace: 'strict', action: () => step(store, 'nextMedia') },
];

function openSettingsByCombo(): void {
  log.info('SYSTEM SETTINGS COMBO completed - opening system settings');
  void launchSettings(
    'openSystemSettings (combo sequence) result',
    'Failed to open system settings via combo sequence',
  );
}

export function openSettingsByTriplePress(): void {
  void launchSettings(
    'openSystemSettings (triple press) result',
    'Failed to open system settings via triple press',
  );
}

function toggleDebugBar(): void {
  const { showConnectionStatus: current, toggleConnectionStatus } = useDebugStore.getState();
  log.info('Debug combo sequence completed - toggling connection status bar', { current, next: !current });
  toggleConnectionStatus();
}

function toggleMaintenance(): void {
  if (getMaintenanceState().active) {
    log.info('MAINTENANCE COMBO completed - DESATIVANDO manutenção (toggle)');
    exitMaintenanceMode('combo_toggle_off');
  } else {
    log.info('MAINTENANCE COMBO completed - ATIVANDO manutenção', {
      durationMs: DEFAULT_MAINTENANCE_WINDOW_MS,
    });
    enterMaintenanceMode({ source: 'combo', reason: 'maintenance_combo' });
  }
}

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
    if (usb.isPlaylistSeen) usb[direction]();
    else store.getState()[direction]();
    log.info(`${usb.isPlaylistSeen ? 'USB' : 'TV'} ${direction}() called successfully`);
  });
}
