import type { KeyValueStore, SecureStore } from '../storage';
import type { DeviceChannel } from './DeviceChannel';

export function remoteKeyValueStore(channel: DeviceChannel): KeyValueStore {
  return {
    get: (key) => channel.call('storage.get', key),
    set: (key, value) => channel.call('storage.setMany', [[key, value]]),
    remove: (key) => channel.call('storage.removeMany', [key]),
    keys: () => channel.call('storage.keys'),
    getMany: async (keys) => new Map(await channel.call('storage.getMany', keys)),
    setMany: (entries) => channel.call('storage.setMany', [...entries]),
    removeMany: (keys) => channel.call('storage.removeMany', keys),
  };
}

export function remoteSecureStore(channel: DeviceChannel): SecureStore {
  return {
    isAvailable: async () => true,
    get: (key) => channel.call('secureStorage.get', key),
    set: (key, value) => channel.call('secureStorage.set', key, value),
    delete: (key) => channel.call('secureStorage.delete', key),
  };
}
