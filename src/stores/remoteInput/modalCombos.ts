/** The panels that a hidden sequence opens. */
import { guarded } from '../../lib/guarded';
import { getLogger } from '../../services/logging/getLogger';
import { useNetworkSettingsStore } from '../networkSettingsStore';
import { useUSBPlaylistStore } from '../usbPlaylistStore';

interface Modal {
  open(): unknown;
  close(): unknown;
}

function modalCombo(tag: string, modal: Modal) {
  const log = getLogger(tag);
  const open = () => guarded(log.error, 'Error opening modal', () => modal.open());
  return {
    log,
    open,
    openModal() {
      log.info('Opening modal programmatically');
      return open();
    },
    closeModal() {
      log.info('Closing modal programmatically');
      return guarded(log.error, 'Error closing modal', () => modal.close());
    },
  };
}

const network = modalCombo('use-network-settings-combo', {
  open: () => useNetworkSettingsStore.getState().openModal(),
  close: () => useNetworkSettingsStore.getState().closeModal(),
});

const usb = modalCombo('usb-playlist-combo', {
  open: () => useUSBPlaylistStore.getState().openModal(),
  close: () => useUSBPlaylistStore.getState().closeModal(),
});

export const networkSettingsCombo = {
  ...network,
  complete() {
    network.log.info('Network settings combo completed!');
    void network.open();
  },
};

export const usbPlaylistCombo = {
  ...usb,
  complete() {
    usb.log.info('USB playlist combo completed!');
    if (useUSBPlaylistStore.getState().isModuleAvailable) void usb.open();
    else usb.log.info('USB module not available - combo ignored');
  },
};
