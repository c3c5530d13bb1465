import { computeBackoffDelay } from '../../lib/computeBackoffDelay';
import { errorText } from '../../lib/errorText';
import { InTurn } from '../../lib/InTurn';
import { uptimeMs } from '../../lib/Stopwatch';
import type { KeyValueStore } from '../../platform';
import { getLogger } from '../logging/getLogger';

/** Gives the texts that have changed since its last call, by their keys; null for one that is to go. */
export type TakeChanges = () => ReadonlyMap<string, string | null>;

/** The most that a power cut may cost. */
export const GATHER_MS = 2000;
/** Each attempt hands the disk all that waits, which is the reports of days when it is full. */
const AGAIN = { baseMs: 5_000, maxMs: 600_000 };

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
  /** Attempts since the last success. */
  private failures = 0;
  /** No change brings on a write before. */
  private pausesUntil = -Infinity;

  private constructor(private readonly storage: KeyValueStore) {}

  /**
   * The changes are on the disk within that time, and sooner when another write comes first. After a failure they wait
   * for the next attempt.
   */
  writeSoon(takeChanges: TakeChanges, withinMs = GATHER_MS): void {
    this.waiting.add(takeChanges);
    const now = uptimeMs();
    const dueAt = Math.max(now + withinMs, this.pausesUntil);
    if (dueAt <= now) void this.writeNow();
    else if (dueAt < this.dueAt) this.writeAt(dueAt);
  }

  /**
   * Writes all changes of this very moment, whatever changes while it waits for its turn. Never rejects: what fails is
   * tried again, with growing pauses.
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
    try {
      await this.store(changes);
      this.failures = 0;
      this.pausesUntil = -Infinity;
    } catch (error) {
      this.unwritten = new Map([...changes, ...this.unwritten]);
      this.failures += 1;
      this.pausesUntil = uptimeMs() + computeBackoffDelay({ attempt: this.failures, ...AGAIN });
      this.writeAt(this.pausesUntil);
      // Told once: the line is a report too, and has to wait with the others.
      if (this.failures === 1) log.error('Erro ao persistir fila', { error: errorText(error) });
    }
  }

  private async store(changes: ReadonlyMap<string, string | null>): Promise<void> {
    const texts = new Map<string, string>();
    const gone: string[] = [];
    for (const [key, text] of changes) {
      if (text === null) gone.push(key);
      else texts.set(key, text);
    }
    try {
      if (texts.size > 0) await this.storage.setMany(texts);
      if (gone.length > 0) await this.storage.removeMany(gone);
    } catch (error) {
      if (texts.size === 0 || gone.length === 0) throw error;
      // What goes may take the room that the others lack.
      await this.storage.removeMany(gone);
      await this.storage.setMany(texts);
    }
  }

  private writeAt(time: number): void {
    this.cancelTimer();
    this.dueAt = time;
    this.timer = setTimeout(() => void this.writeNow(), time - uptimeMs());
  }

  private cancelTimer(): void {
    if (this.timer) clearTimeout(this.timer);
    this.timer = null;
    this.dueAt = Infinity;
  }
}
