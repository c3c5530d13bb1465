/**
 * Texts kept under a key, in the clear. Any call may reject. An absent key reads as null, and so does an empty text.
 * A television writes a text of more than 2 MB of UTF-8, but can't read it again. All texts together have 6 MB.
 */
export interface KeyValueStore {
  get(key: string): Promise<string | null>;
  set(key: string, value: string): Promise<void>;
  remove(key: string): Promise<void>;
  keys(): Promise<string[]>;
  getMany(keys: readonly string[]): Promise<Map<string, string>>;
  /** Writes all entries or none. */
  setMany(entries: ReadonlyMap<string, string>): Promise<void>;
  removeMany(keys: readonly string[]): Promise<void>;
}

/**
 * Small secrets kept by the device's own key store. Values have at most 2048 UTF-8 bytes, keys can't be listed,
 * and any text may be a key: an adapter whose store restricts its keys maps them one-to-one.
 */
export interface SecureStore {
  isAvailable(): Promise<boolean>;
  get(key: string): Promise<string | null>;
  set(key: string, value: string): Promise<void>;
  delete(key: string): Promise<void>;
}
