import { device, type Device, type Files, type KeyValueStore } from '../../platform';
import { SecureStorageAdapter } from './secure/SecureStorageAdapter';

/** Where a device keeps what must outlive a restart. */
export interface StoragePlaces {
  storage: KeyValueStore;
  secureStorage: SecureStorageAdapter;
  files: Files;
}

export const devicePlaces: StoragePlaces = {
  storage: device.storage,
  secureStorage: SecureStorageAdapter.getInstance(),
  files: device.files,
};

/** The places of another device than the one that runs this, as tests make them. */
export const placesOf = (of: Pick<Device, 'storage' | 'secureStorage' | 'files'>): StoragePlaces => ({
  storage: of.storage,
  secureStorage: new SecureStorageAdapter(of),
  files: of.files,
});
