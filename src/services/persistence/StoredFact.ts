import { errorText } from '../../lib/errorText';
import { InTurn } from '../../lib/InTurn';
import { keepTrying } from '../../lib/keepTrying';
import { SingleFlight } from '../../lib/SingleFlight';
import { device, type KeyValueStore } from '../../platform';
import { isOfAccount } from './storedKeys';

/** Where one text lies: under a key, in pieces, or in a file. Any call may reject. */
export interface StoredText {
  /** Under which the key-value store has it. */
  readonly key?: string;
  read(): Promise<string | null>;
  write(text: string): Promise<void>;
  remove(): Promise<void>;
}

export const textUnder = (key: string, storage: KeyValueStore = device.storage): StoredText => ({
  key,
  read: () => storage.get(key),
  write: (text) => storage.set(key, text),
  remove: () => storage.remove(key),
});

interface Traits<T> {
  /** Null for a text that can't be used. */
  parse: (text: string) => T | null;
  format?: (value: T) => string;
  onUnread: (context: { error: string }) => void;
  onUnwritten: (context: { error: string }) => void;
  /** For the day when the key-value store is gone: some televisions delete one that they can't open at once. */
  copy?: StoredFact<T>;
}

/** The account's, by their keys. */
const ofAccount = new Map<string, { set(value: null): Promise<boolean> }>();

/** The removal's sweep of the disk would leave what is still to be written. Never rejects. */
export const forgetStoredFacts = async (): Promise<void> => {
  await Promise.all([...ofAccount.values()].map((fact) => fact.set(null)));
};

const AGAIN = { baseMs: 5_000, maxMs: 60_000 };
/** A place may refuse for hours. But one that stumbles soon tells more than a copy that a full disk has left behind. */
const FIRST_ATTEMPT_WITH_COPY = 3;

/**
 * Something that outlives a restart. Its disk may be busy, full or gone for a while: it is asked again until it answers,
 * and what was set since counts for more than a late answer. A write is repeated for as long as its value holds.
 */
export class StoredFact<T> {
  /** What the disk hasn't taken yet. */
  private unwritten: { value: T | null } | undefined;
  private newestSet = 0;
  private readonly writes = new InTurn();
  /** Shared: those who ask a disk that doesn't answer would be ever more. */
  private readonly reading = new SingleFlight<{ value: T | null } | null>();
  /** Of something that the disk is still to tell. */
  private changes: ((value: T | null) => T)[] = [];

  constructor(
    private readonly place: StoredText,
    private readonly traits: Traits<T>,
  ) {
    const { key } = place;
    if (key !== undefined && isOfAccount(key)) ofAccount.set(key, this);
  }

  /** What holds by the time of the answer. Asks until the disk gives one, which a start must not wait for. Never rejects. */
  async read(): Promise<T | null> {
    const { newestSet } = this;
    const value = (await this.find()) ?? null;
    // A change that was asked for before has waited for the same answer.
    return newestSet === this.newestSet ? this.changed(value) : this.read();
  }

  /** The same, but undefined when the disk fails. `read` can tell it later. */
  async readNow(): Promise<T | null | undefined> {
    const { newestSet } = this;
    const value = await this.find(1);
    if (newestSet !== this.newestSet) return this.readNow();
    return value === undefined ? undefined : this.changed(value);
  }

  /**
   * Null removes it, and nothing that was set before is written after that. Tells whether the disk has taken it at once.
   * Never rejects.
   */
  async set(value: T | null): Promise<boolean> {
    const mine = { value };
    this.unwritten = mine;
    this.newestSet += 1;
    this.reading.forget();
    this.changes = [];
    // A power cut between the two must not bring back what was removed.
    const copied = this.traits.copy?.set(value);
    if (value === null) await copied;
    const store = () => this.writes.run(async () => this.unwritten !== mine || this.write(mine));
    const isStored = await store();
    if (!isStored) void keepTrying(store, { ...AGAIN, isLater: true });
    return isStored;
  }

  /**
   * Sets a part of it, and leaves the rest as it is, also where the disk is yet to tell that. Tells whether the disk has
   * taken it at once, or needn't. Never rejects.
   */
  async change(make: (value: T | null) => T): Promise<boolean> {
    this.changes.push(make);
    const value = (await this.find()) ?? null;
    // Else it was part of another change, or all was set or removed since.
    return !this.changes.includes(make) || this.set(this.changed(value));
  }

  private changed(value: T | null): T | null {
    return this.changes.reduce<T | null>((before, change) => change(before), value);
  }

  /** Undefined when it was given up. */
  private async find(mostAttempts = Infinity): Promise<T | null | undefined> {
    const { newestSet } = this;
    const ask = () => this.ask(mostAttempts);
    const found = this.unwritten ?? (await (mostAttempts === Infinity ? this.reading.run(ask) : ask()));
    return newestSet === this.newestSet ? found?.value : this.find(mostAttempts);
  }

  private async ask(mostAttempts: number): Promise<{ value: T | null } | null> {
    const { newestSet } = this;
    let found: { value: T | null } | null = null;
    const look = async (attempt: number) =>
      newestSet !== this.newestSet || (found = await this.look(attempt >= FIRST_ATTEMPT_WITH_COPY)) !== null;
    await keepTrying(look, { ...AGAIN, mostAttempts });
    return found;
  }

  /** Null when the disk doesn't answer. */
  private async look(isRefusing: boolean): Promise<{ value: T | null } | null> {
    const { parse, copy, onUnread } = this.traits;
    const { newestSet } = this;
    const isNewest = () => newestSet === this.newestSet;
    try {
      const text = await this.place.read();
      const value = text === null ? null : parse(text);
      if (value !== null && isNewest()) void copy?.set(value);
      if (value !== null || !copy) return { value };
      const lost = await copy.readNow();
      if (lost && isNewest()) void this.set(this.changed(lost));
      return lost === undefined ? null : { value: lost };
    } catch (error) {
      onUnread({ error: errorText(error) });
      const copied = isRefusing && (await copy?.readNow());
      return copied ? { value: copied } : null;
    }
  }

  private async write(mine: { value: T | null }): Promise<boolean> {
    const { format = JSON.stringify, onUnwritten } = this.traits;
    const { value } = mine;
    try {
      await (value === null ? this.place.remove() : this.place.write(format(value)));
      if (this.unwritten === mine) this.unwritten = undefined;
      return true;
    } catch (error) {
      onUnwritten({ error: errorText(error) });
      return false;
    }
  }
}
