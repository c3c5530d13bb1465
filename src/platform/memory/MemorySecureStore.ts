import type { SecureStore } from '../storage';
import { Breakable } from './Breakable';
import type { Power } from './Power';

const MAX_VALUE_BYTES = 2048;

export class MemorySecureStore extends Breakable<keyof SecureStore> implements SecureStore {
  /** False removes the store from the device: every call but `isAvailable` then rejects. */
  isPresent = true;

  constructor(
    power: Power,
    /** What is stored, for a test to look at and to change behind the player's back. */
    readonly entries = new Map<string, string>(),
  ) {
    super(power);
  }

  empty(): void {
    this.entries.clear();
    this.heal();
  }

  isAvailable(): Promise<boolean> {
    return this.read('isAvailable', '', () => this.isPresent);
  }

  get(key: string): Promise<string | null> {
    return this.read('get', key, () => {
      this.requirePresence();
      return this.entries.get(key) ?? null;
    });
  }

  set(key: string, value: string): Promise<void> {
    return this.write('set', key, () => {
      this.requirePresence();
      if (Buffer.byteLength(value) > MAX_VALUE_BYTES) {
        throw new Error(`A secret has at most ${MAX_VALUE_BYTES} bytes`);
      }
      this.entries.set(key, value);
    });
  }

  delete(key: string): Promise<void> {
    return this.write('delete', key, () => {
      this.requirePresence();
      this.entries.delete(key);
    });
  }

  private requirePresence(): void {
    if (!this.isPresent) throw new Error('This device has no secure store');
  }
}
