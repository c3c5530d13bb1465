/** How the list of the sticks in the television is kept. */
import type { USBDevice } from './usbMediaTypes';

/** Televisions may name a stick twice. */
export const dedupeDevices = (devices: readonly USBDevice[]): USBDevice[] =>
  devices.filter(({ path }, index) => devices.findIndex((first) => first.path === path) === index);

export const deriveIsConnected = (devices: readonly USBDevice[]): boolean => devices.length > 0;

export function removeDeviceByPath(
  devices: readonly USBDevice[],
  path: string,
): { devices: USBDevice[]; isUSBConnected: boolean } {
  const left = devices.filter((device) => device.path !== path);
  return { devices: left, isUSBConnected: deriveIsConnected(left) };
}

/** Whether the stick that has gone is the one that somebody was working with. */
export const isActiveDeviceAffected = ({
  unmountedPath,
  selectedDevicePath,
  lastUSBPath,
}: {
  unmountedPath: string;
  selectedDevicePath: string | null;
  /** Of the last one that was read to its end. */
  lastUSBPath: string | null;
}): boolean => unmountedPath === selectedDevicePath || unmountedPath === lastUSBPath;
