import type { SecureStore } from '../storage';
import { Breakable } from './Breakable';
import type { Power } from './Power';
import type { Thread } from './Thread';

const MAX_VALUE_BYTES = 2048;
/** A television doesn't wait longer for its key store. */
const TRAITS = { limitMs: 5000 };

export class MemorySecureStore extends Breakable<'get' | 'set' | 'delete'> implements SecureStore {
  /** False removes the store from the device: every call but `isAvailable` then rejects. */
  isPresent = true;

  constructor(
    power: Power,
    thread: Thread,
    /** What is stored, for a test to look at and to change behind the player's back. */
    readonly entries = new Map<string, string>(),
  ) {
    super(power, thread);
  }

  empty(): void {
    this.entries.clear();
    this.heal();
  }

  /** Nobody asks the store itself. */
  async isAvailable(): Promise<boolean> {
    return this.isPresent;
  }

  get(key: string): Promise<string | null> {
    const find = () => {
      this.requirePresence();
      return this.entries.get(key) ?? null;
    };
    return this.read('get', key, find, TRAITS);
  }

  set(key: string, value: string): Promise<void> {
    const store = () => {
      this.requirePresence();
      if (Buffer.byteLength(value) > MAX_VALUE_BYTES) {
        throw new Error(`A secret has at most ${MAX_VALUE_BYTES} bytes`);
      }
      this.entries.set(key, value);
    };
    return this.write('set', key, store, TRAITS);
  }

  delete(key: string): Promise<void> {
    const remove = () => {
      this.requirePresence();
      this.entries.delete(key);
    };
    return this.write('delete', key, remove, TRAITS);
  }

  private requirePresence(): void {
    if (!this.isPresent) throw new Error('This device has no secure store');
  }
}
