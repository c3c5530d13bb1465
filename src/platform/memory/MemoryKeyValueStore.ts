import type { KeyValueStore } from '../storage';
import { Breakable } from './Breakable';
import type { Power } from './Power';
import type { Thread } from './Thread';

/** In bytes, less what the system needs around a row. What is longer can be written all the same. */
const MOST_READABLE = 2 * 1024 ** 2 - 1024;
/** What the packages in the shops grant it. What doesn't add to a full one can be written. */
const ROOM = 6 * 1024 ** 2;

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
    return this.write('set', key, () => this.store([[key, value]]));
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
    return this.write('setMany', [...entries.keys()].join(), () => this.store([...entries]));
  }

  removeMany(keys: readonly string[]): Promise<void> {
    return this.write('removeMany', keys.join(), () => keys.forEach((key) => this.entries.delete(key)));
  }

  /** All of them or none. */
  private store(entries: readonly (readonly [string, string])[]): void {
    const replaced = entries.map(([key]) => [key, this.entries.get(key) ?? ''] as const);
    const added = sizeOf(entries) - sizeOf(replaced);
    if (added > 0 && sizeOf([...this.entries]) + added > ROOM) {
      throw new Error('database or disk is full (code 13 SQLITE_FULL)');
    }
    for (const [key, text] of entries) this.entries.set(key, text);
  }

  private readable(key: string): string {
    const text = this.entries.get(key) ?? '';
    if (Buffer.byteLength(text) > MOST_READABLE) {
      throw new Error('Row too big to fit into CursorWindow requiredPos=0, totalPos=1');
    }
    return text;
  }
}

const sizeOf = (entries: readonly (readonly [string, string])[]) =>
  entries.reduce((sum, [, text]) => sum + Buffer.byteLength(text), 0);
