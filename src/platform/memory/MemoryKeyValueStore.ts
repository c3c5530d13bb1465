import type { KeyValueStore } from '../storage';
import { Breakable } from './Breakable';
import type { Power } from './Power';
import type { Thread } from './Thread';

/** In bytes. What is longer can be written all the same. */
const MOST_READABLE = 2 * 1024 ** 2;

export class MemoryKeyValueStore extends Breakable<keyof KeyValueStore> implements KeyValueStore {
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

  get(key: string): Promise<string | null> {
    return this.read('get', key, () => this.readable(key) || null);
  }

  set(key: string, value: string): Promise<void> {
    return this.write('set', key, () => this.entries.set(key, value));
  }

  remove(key: string): Promise<void> {
    return this.write('remove', key, () => this.entries.delete(key));
  }

  keys(): Promise<string[]> {
    return this.read('keys', '', () => [...this.entries.keys()]);
  }

  getMany(keys: readonly string[]): Promise<Map<string, string>> {
    return this.read('getMany', keys.join(), () => {
      const known = keys.filter((key) => this.entries.has(key));
      return new Map(known.map((key) => [key, this.readable(key)]));
    });
  }

  setMany(entries: ReadonlyMap<string, string>): Promise<void> {
    return this.write('setMany', [...entries.keys()].join(), () =>
      entries.forEach((value, key) => this.entries.set(key, value)),
    );
  }

  removeMany(keys: readonly string[]): Promise<void> {
    return this.write('removeMany', keys.join(), () => keys.forEach((key) => this.entries.delete(key)));
  }

  private readable(key: string): string {
    const text = this.entries.get(key) ?? '';
    if (Buffer.byteLength(text) > MOST_READABLE) {
      throw new Error('Row too big to fit into CursorWindow');
    }
    return text;
  }
}
