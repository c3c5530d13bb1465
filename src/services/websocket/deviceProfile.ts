import {
  type BackendDeviceInfo,
  collectDeviceInfoForBackendAsync,
  collectStorageInfo,
  type StorageInfo,
} from '../device/deviceInfo';

export type DeviceProfile = BackendDeviceInfo & { storage: StorageInfo };

/** How the screen introduces its device when it asks for a code or authenticates. */
export async function collectDeviceProfile(): Promise<DeviceProfile> {
  const info = await collectDeviceInfoForBackendAsync();
  return { ...info, storage: await collectStorageInfo() };
}
