import { allDone } from '../../lib/allDone';
import { STORAGE_KEYS } from './storedKeys';
import { devicePlaces, type StoragePlaces } from './storagePlaces';

const { TV_BACKUP_PREFIX, ...SENSITIVE_KEYS } = STORAGE_KEYS;

/** Whether a key's value is a secret; a key derived from a sensitive one is sensitive too. */
export function isSensitiveKey(key: string): boolean {
  return (
    key.startsWith(TV_BACKUP_PREFIX) ||
    Object.values(SENSITIVE_KEYS).some((sensitive) => key.includes(sensitive))
  );
}

/** Sends the values of sensitive keys to the secure store and all others to the persistent one. */
export class StorageRoute {
  constructor(private readonly places: StoragePlaces = devicePlaces) {}

  getStorageItem(key: string): Promise<string | null> {
    const { storage, secureStorage } = this.places;
    return isSensitiveKey(key) ? secureStorage.getItem(key) : storage.get(key);
  }

  setStorageItem(key: string, value: string): Promise<void> {
    const { storage, secureStorage } = this.places;
    return isSensitiveKey(key) ? secureStorage.setItem(key, value) : storage.set(key, value);
  }

  removeStorageItem(key: string): Promise<void> {
    const { storage, secureStorage } = this.places;
    return isSensitiveKey(key) ? secureStorage.removeItem(key) : storage.remove(key);
  }

  async multiRemoveStorage(keys: readonly string[]): Promise<void> {
    const { storage, secureStorage } = this.places;
    await allDone([
      secureStorage.multiRemove(keys.filter(isSensitiveKey)),
      storage.removeMany(keys.filter((key) => !isSensitiveKey(key))),
    ]);
  }
}
