import type { SecureStore } from '../storage';
import { Breakable } from './Breakable';
import type { MemoryDisk } from './MemoryDisk';
import type { Power } from './Power';
import type { Thread } from './Thread';

const MAX_VALUE_BYTES = 2048;
/** A television doesn't wait longer for its key store. */
const TRAITS = { limitMs: 5000 };

export class MemorySecureStore extends Breakable<'get' | 'set' | 'delete'> implements SecureStore {
  /** False removes the store from the device: every call but `isAvailable` then rejects. */
  isPresent = true;
  /** What a full disk hasn't taken: nobody is told, and it goes with the process unless a later secret is written. */
  private readonly unwritten = new Map<string, string>();

  constructor(
    power: Power,
    thread: Thread,
    /** What is stored, for a test to look at and to change behind the player's back. */
    readonly entries: Map<string, string>,
    private readonly disk: Pick<MemoryDisk, 'freeSpace'>,
  ) {
    super(power, thread);
  }

  empty(): void {
    this.entries.clear();
    this.unwritten.clear();
    this.heal();
  }

  /** Nobody asks the store itself. */
  async isAvailable(): Promise<boolean> {
    return this.isPresent;
  }

  get(key: string): Promise<string | null> {
    const find = () => {
      this.requirePresence();
      return this.unwritten.get(key) ?? this.entries.get(key) ?? null;
    };
    return this.read('get', key, find, TRAITS);
  }

  set(key: string, value: string): Promise<void> {
    const store = () => {
      this.requirePresence();
      if (Buffer.byteLength(value) > MAX_VALUE_BYTES) {
        throw new Error(`A secret has at most ${MAX_VALUE_BYTES} bytes`);
      }
      this.unwritten.set(key, value);
      if (this.disk.freeSpace === 0) return;
      this.unwritten.forEach((text, each) => this.entries.set(each, text));
      this.unwritten.clear();
    };
    return this.write('set', key, store, TRAITS);
  }

  delete(key: string): Promise<void> {
    const remove = () => {
      this.requirePresence();
      this.unwritten.delete(key);
      // A full disk has no room for the list without it.
      if (this.entries.has(key) && this.disk.freeSpace === 0) throw new Error('Could not delete the item');
      this.entries.delete(key);
    };
    return this.write('delete', key, remove, TRAITS);
  }

  private requirePresence(): void {
    if (!this.isPresent) throw new Error('This device has no secure store');
  }
}
