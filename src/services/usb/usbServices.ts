export { isUSBModuleAvailable, USBStorageService } from './usbStorageService';
export { USBThumbnailService } from './usbThumbnailService';
export {
  dedupeDevices,
  deriveIsConnected,
  isActiveDeviceAffected,
  removeDeviceByPath,
} from './usbDevicePolicy';
export * from './usbMediaTypes';
