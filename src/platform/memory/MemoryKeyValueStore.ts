import type { KeyValueStore } from '../storage';
import { Breakable } from './Breakable';
import type { Power } from './Power';

export class MemoryKeyValueStore extends Breakable<keyof KeyValueStore> implements KeyValueStore {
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

  get(key: string): Promise<string | null> {
    return this.read('get', key, () => this.entries.get(key) || null);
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
      const wanted = new Set(keys);
      return new Map([...this.entries].filter(([key]) => wanted.has(key)));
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
}
