import AsyncStorage from '@react-native-async-storage/async-storage';
import * as SecureStorage from 'expo-secure-store';

import type { KeyValueStore, SecureStore } from '../storage';
import { answerOf } from './answerOf';
import { secureKey } from './secureKey';

export const androidKeyValueStore: KeyValueStore = {
  get: (key) => answerOf('getItem', AsyncStorage.getItem(key)),
  set: (key, value) => answerOf('setItem', AsyncStorage.setItem(key, value)),
  remove: (key) => answerOf('removeItem', AsyncStorage.removeItem(key)),
  keys: async () => [...(await answerOf('getAllKeys', AsyncStorage.getAllKeys()))],
  async getMany(keys) {
    const entries = await answerOf('multiGet', AsyncStorage.multiGet(keys));
    return new Map(entries.flatMap(([key, value]) => (value === null ? [] : [[key, value]])));
  },
  async setMany(entries) {
    // The platform takes an empty list for a mistake.
    if (entries.size > 0) await answerOf('multiSet', AsyncStorage.multiSet([...entries]));
  },
  removeMany: (keys) => answerOf('multiRemove', AsyncStorage.multiRemove(keys)),
};

/** The key stores of cheap boxes can hang for good, and the start of the player waits for this one. */
const SECRET_TIMEOUT_MS = 5000;

export const androidSecureStore: SecureStore = {
  isAvailable: () => answerOf('isAvailable', SecureStorage.isAvailableAsync(), SECRET_TIMEOUT_MS),
  get: (key) => answerOf('getSecret', SecureStorage.getItemAsync(secureKey(key)), SECRET_TIMEOUT_MS),
  set: (key, value) =>
    answerOf('setSecret', SecureStorage.setItemAsync(secureKey(key), value), SECRET_TIMEOUT_MS),
  delete: (key) => answerOf('deleteSecret', SecureStorage.deleteItemAsync(secureKey(key)), SECRET_TIMEOUT_MS),
};
