import { errorText } from '../../lib/errorText';
import { InTurn } from '../../lib/InTurn';
import { uptimeMs } from '../../lib/Stopwatch';
import type { KeyValueStore } from '../../platform';
import { getLogger } from '../logging/getLogger';

/** Gives the texts that have changed since its last call, by their keys; null for one that is to go. */
export type TakeChanges = () => ReadonlyMap<string, string | null>;

/** The most that a power cut may cost. */
export const GATHER_MS = 2000;

const log = getLogger('gathered-writes');

/**
 * Writes together what changes all day: reports that wait for the server, and the place in the playlist. Every write
 * costs the flash several pages, however small it is. What must be on the disk when its call returns, as a login or a
 * mark for the next start, is none of its business.
 */
export class GatheredWrites {
  private static readonly byStore = new WeakMap<KeyValueStore, GatheredWrites>();

  /** All who write to a store share its gathering. */
  static of(storage: KeyValueStore): GatheredWrites {
    const known = this.byStore.get(storage);
    if (known) return known;
    const made = new GatheredWrites(storage);
    this.byStore.set(storage, made);
    return made;
  }

  private readonly turns = new InTurn();
  private readonly waiting = new Set<TakeChanges>();
  /** Taken from their owners, and not on the disk yet. */
  private unwritten = new Map<string, string | null>();
  private timer: ReturnType<typeof setTimeout> | null = null;
  private dueAt = Infinity;
  private isFailing = false;

  private constructor(private readonly storage: KeyValueStore) {}

  /** The changes are on the disk within that time, and sooner when another write comes first. */
  writeSoon(takeChanges: TakeChanges, withinMs = GATHER_MS): void {
    this.waiting.add(takeChanges);
    const dueAt = uptimeMs() + withinMs;
    if (dueAt >= this.dueAt) return;
    this.cancelTimer();
    this.dueAt = dueAt;
    this.timer = setTimeout(() => void this.writeNow(), withinMs);
  }

  /**
   * Writes all changes of this very moment, whatever changes while it waits for its turn. Never rejects: what fails is
   * written with the next change.
   */
  writeNow(): Promise<void> {
    this.cancelTimer();
    for (const takeChanges of this.waiting) {
      for (const [key, text] of takeChanges()) this.unwritten.set(key, text);
    }
    this.waiting.clear();
    return this.turns.run(() => this.write());
  }

  /** Of the writes that pile up behind a slow one, the first writes for all. */
  private async write(): Promise<void> {
    const changes = this.unwritten;
    if (changes.size === 0) return;
    this.unwritten = new Map();
    const texts = new Map<string, string>();
    const gone: string[] = [];
    for (const [key, text] of changes) {
      if (text === null) gone.push(key);
      else texts.set(key, text);
    }
    try {
      if (texts.size > 0) await this.storage.setMany(texts);
      if (gone.length > 0) await this.storage.removeMany(gone);
      this.isFailing = false;
    } catch (error) {
      this.unwritten = new Map([...changes, ...this.unwritten]);
      // Told once: the line is a report too, and would be written at once.
      if (!this.isFailing) log.error('Erro ao persistir fila', { error: errorText(error) });
      this.isFailing = true;
    }
  }

  private cancelTimer(): void {
    if (this.timer) clearTimeout(this.timer);
    this.timer = null;
    this.dueAt = Infinity;
  }
}
