import type { Permissions } from '../application';
import type { Wifi } from '../network';
import type { DeviceChannel } from './DeviceChannel';
import type { DeviceFacts } from './protocol';

/** As long as it takes somebody to find the remote control. */
export const ANSWER_MS = 600_000;

export function openPageWifi(device: DeviceChannel, { hasWifiControl }: DeviceFacts): Wifi {
  if (!hasWifiControl) throw new Error('Native module WifiManager is missing');
  return {
    isEnabled: () => device.call('wifi.isEnabled'),
    setEnabled: (enabled) => void device.call('wifi.setEnabled', enabled),
    rescan: () => device.call('wifi.rescan'),
    lastScan: () => device.call('wifi.lastScan'),
    connect: (ssid, password) => device.call('wifi.connect', ssid, password),
    disconnect: () => device.call('wifi.disconnect'),
    current: () => device.call('wifi.current'),
  };
}

export const pagePermissions = (device: DeviceChannel): Permissions => ({
  hasFineLocation: () => device.call('permissions.hasFineLocation'),
  requestFineLocation: () => device.follow({ timeoutMs: ANSWER_MS }, 'permissions.requestFineLocation'),
});
