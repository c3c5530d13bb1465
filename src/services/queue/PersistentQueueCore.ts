import * as v from 'valibot';

import { guarded } from '../../lib/guarded';
import { keepTrying } from '../../lib/keepTrying';
import { SingleFlight } from '../../lib/SingleFlight';
import { Stopwatch } from '../../lib/Stopwatch';
import { device, type KeyValueStore } from '../../platform';
import { getLogger, type TaggedLogger } from '../logging/getLogger';
import { GatheredWrites, type TakeChanges } from '../persistence/GatheredWrites';
import { QueueItems } from './QueueItems';
import { QueuePieces } from './QueuePieces';
import { formatStoredQueue, isWithinAge, parseStoredQueue, type QueueItem } from './storedQueue';
import { DEFAULT_MAX_ITEM_BYTES, jsonText, truncateToFit } from './truncateToFit';

/** @public For whoever reads a queue where it is stored. */
export type { PersistedQueueState, QueueItem } from './storedQueue';
/** @public For a queue that isn't stored. */
export { DEFAULT_MAX_ITEM_BYTES, TRUNCATION_MARK, truncateToFit } from './truncateToFit';

export interface PersistentQueueOptions<T extends QueueItem> {
  storageKey: string;
  /** What a stored item must look like to be taken back. */
  itemSchema: v.GenericSchema<T>;
  maxSize: number;
  /** The age at which an item is dropped when the queue is loaded; 0 for none. */
  ttlMs: number;
  loggerName?: string;
  /** What makes two items the same for "dedupe" and "coalesce". */
  keyOf?: (item: T) => string;
  /** The lowest value leaves first when there is no room. */
  priorityOf?: (item: T) => number;
  /** The budget of one item, in characters of its JSON text. */
  maxItemBytes?: number;
  /** The budget of the whole queue, in bytes as they are stored. */
  maxTotalBytes?: number;
  /** How much of that another queue has taken, which comes first. */
  takenBytes?: () => number;
  /** Which items don't wait for the next common write. */
  isUrgent?: (item: T) => boolean;
  /** How long a removal may wait for another write, where it does no harm that a power cut brings back what was sent. */
  removalDelayMs?: number;
}

/** What an add does about an item of the same key: queue both, refuse the new one, or replace the old one. */
export type QueueAddMode = 'none' | 'dedupe' | 'coalesce';

/**
 * The queues share 6 MB with playlists, their backups and the login, none of which can be written once that is full. With
 * the budgets that their owners name, all of them together stay below 5 MB.
 */
const DEFAULT_MAX_TOTAL_BYTES = 120_000;

const AGAIN = { baseMs: 5_000, maxMs: 600_000 };

type Counter = 'totalDropped' | 'totalTruncated';

/**
 * A bounded list of items that survives a restart. Its owner takes items from the front, sends them, and removes what
 * was sent. A queued item is not to be changed, only replaced.
 */
export class PersistentQueueCore<T extends QueueItem> {
  static readonly OVERFLOW_LOG_INTERVAL_MS = 30_000;

  private readonly log: TaggedLogger;
  private readonly queue: QueueItems<T>;
  private readonly pieces: QueuePieces;
  private meta: Record<string, unknown> = {};
  private hasNewMeta = false;
  /** False while the text that holds the counters can't be read: it holds items, too. */
  private mayWriteMeta = true;
  private isLoaded = false;
  private readonly loading = new SingleFlight<void>();
  private readonly writes: GatheredWrites;
  private evictionsSinceLog = 0;
  private readonly overflowLog = new Stopwatch();

  constructor(
    private readonly options: PersistentQueueOptions<T>,
    storage: KeyValueStore = device.storage,
  ) {
    this.log = getLogger(options.loggerName ?? 'persistent-queue');
    this.queue = new QueueItems(options.priorityOf ?? (() => 0));
    this.pieces = new QueuePieces(options.storageKey, storage);
    this.writes = GatheredWrites.of(storage);
  }

  /** Unique enough to tell the items of one queue apart. */
  static generateId(): string {
    return `${Date.now()}-${Math.random().toString(36).slice(2, 9)}`;
  }

  get items(): T[] {
    return this.queue.items;
  }

  get size(): number {
    return this.queue.length;
  }

  /** Of the JSON texts of all items. */
  get bytes(): number {
    return this.queue.bytes;
  }

  get totalDropped(): number {
    return this.counted('totalDropped');
  }

  get totalTruncated(): number {
    return this.counted('totalTruncated');
  }

  /** Loads what is stored, once. Every operation that waits does it by itself. */
  async initialize(): Promise<void> {
    if (!this.isLoaded) await this.loading.run(() => this.load());
  }

  /** False when the item was not taken: its like is queued already, or it can't be stored. */
  async add(item: T, mode: QueueAddMode = 'none'): Promise<boolean> {
    if (!this.isLoaded) await this.initialize();
    const fitted = this.fit(item);
    if (!fitted) return false;

    const key = mode === 'none' ? undefined : this.options.keyOf?.(fitted);
    const twin = key === undefined ? -1 : this.indexOfKey(key);
    if (twin >= 0 && mode === 'dedupe') {
      this.log.debug('Item duplicado ignorado', { key });
      return false;
    }
    if (twin >= 0) {
      this.queue.replaceAt(twin, fitted);
      this.schedulePersist(fitted);
      return true;
    }

    if (this.size >= this.options.maxSize) this.makeRoom();
    this.queue.push(fitted);
    const { maxTotalBytes = DEFAULT_MAX_TOTAL_BYTES, takenBytes = () => 0 } = this.options;
    const mostBytes = maxTotalBytes - takenBytes();
    while (this.size > 1 && this.queue.bytes > mostBytes) this.makeRoom();
    this.schedulePersist(fitted);
    return true;
  }

  hasKey(key: string): boolean {
    return this.indexOfKey(key) >= 0;
  }

  takeFront(count: number): T[] {
    return this.queue.takeFront(count);
  }

  async removeWhere(matches: (item: T) => boolean): Promise<void> {
    await this.change(() => this.queue.removeWhere(matches), this.options.removalDelayMs);
  }

  async replaceItems(items: readonly T[]): Promise<void> {
    await this.change(() => this.queue.replaceAll(items));
  }

  /** Counts items that the owner lost after taking them. */
  async countExternalDrop(count: number): Promise<void> {
    if (count > 0) await this.change(() => this.count('totalDropped', count));
  }

  /** Gives up the least valuable items, the older first among equals; returns how many. */
  async shedLowestPriority(count: number): Promise<number> {
    if (!this.isLoaded) await this.initialize();
    const shed = Math.min(count, this.size);
    if (shed <= 0) return 0;
    await this.change(() => {
      this.queue.removeLowestOf(shed);
      this.count('totalDropped', shed);
    });
    this.log.warn('Fila travada - descartando itens de menor valor', {
      shed,
      remaining: this.size,
      totalDropped: this.totalDropped,
    });
    return shed;
  }

  /** Removes the least valuable item, or the oldest where none is worth more, and doesn't write. */
  evictOne(): number | undefined {
    const priority = this.queue.removeLowest();
    return this.options.priorityOf && priority;
  }

  getMeta(key: string): unknown {
    return this.meta[key];
  }

  async setMeta(key: string, value: unknown): Promise<void> {
    await this.change(() => {
      this.meta[key] = value;
      this.hasNewMeta = true;
    });
  }

  /** Leaves nothing behind, not even what was stored and couldn't be read. */
  async clear(): Promise<void> {
    // What is being loaded is not to come back.
    if (!this.isLoaded) await this.initialize();
    this.queue.clear();
    this.meta = {};
    this.hasNewMeta = false;
    this.mayWriteMeta = true;
    if (!(await this.rewrite())) void keepTrying(this.rewrite, { ...AGAIN, isLater: true });
    await this.persist();
  }

  async clearItemsKeepMeta(): Promise<void> {
    await this.replaceItems([]);
  }

  /** Forgets what is in memory, unwritten changes included; the next use loads the stored queue again. */
  resetInMemory(): void {
    this.queue.load([], 0);
    this.meta = {};
    this.hasNewMeta = false;
    this.isLoaded = false;
  }

  /** Every change so far is on the disk when this settles. Where there is none it writes nothing. */
  async persist(): Promise<void> {
    this.writes.writeSoon(this.takeChanges);
    await this.writes.writeNow();
  }

  /** To be called before the logic restarts. */
  flushPersist(): Promise<void> {
    return this.persist();
  }

  /** Has every stored piece follow what is in memory. False when the disk doesn't tell which there are. */
  private readonly rewrite = async (): Promise<boolean> => {
    const pieces = await guarded(this.log.error, 'Erro ao persistir fila', () => this.pieces.list());
    for (const piece of pieces ?? []) this.queue.touch(piece);
    this.writes.writeSoon(this.takeChanges);
    return pieces !== undefined;
  };

  private schedulePersist(item: T): void {
    this.writes.writeSoon(this.takeChanges, this.options.isUrgent?.(item) ? 0 : undefined);
  }

  private readonly takeChanges: TakeChanges = () => {
    if (this.hasNewMeta && this.mayWriteMeta) this.queue.touch(0);
    this.hasNewMeta = false;
    const changes = new Map<string, string | null>();
    for (const [piece, items] of this.queue.takeChanges()) {
      const isGone = piece > 0 && items.length === 0;
      const text = isGone ? null : formatStoredQueue(items, piece === 0 ? this.meta : undefined);
      changes.set(this.pieces.keyOf(piece), text);
    }
    return changes;
  };

  /** Changes the loaded queue, which is written soon after. */
  private async change(apply: () => void, delayMs?: number): Promise<void> {
    if (!this.isLoaded) await this.initialize();
    apply();
    this.writes.writeSoon(this.takeChanges, delayMs);
  }

  private async load(): Promise<void> {
    // After a reset the disk is to hold what was written before it.
    await this.writes.writeNow();
    const stored = await guarded(this.log.error, 'Falha ao carregar fila do storage - resetando', () =>
      this.pieces.read(),
    );
    // Where nothing can be read, new items lie far behind all that may be stored.
    const { texts, firstFree } = stored ?? { texts: new Map<number, string>(), firstFree: Date.now() };
    const pieces = [...texts].map(([piece, text]) => ({ piece, ...this.parseAndPrune(text) }));
    this.queue.load(pieces, firstFree);
    this.mayWriteMeta = firstFree === 0;
    this.isLoaded = true;
  }

  private parseAndPrune(text: string): { items: T[]; hasLosses: boolean } {
    const { items, meta, hasLosses } = parseStoredQueue(text, this.options.itemSchema, this.log);
    Object.assign(this.meta, meta);
    const young = items.filter((item) => isWithinAge(item, this.options.ttlMs));
    const expired = items.length - young.length;
    if (expired > 0) this.log.info(`${expired} eventos expirados removidos da fila`);
    return { items: young, hasLosses: hasLosses || expired > 0 };
  }

  /** The item, cut to its budget if need be; null for one that would make the stored queue unreadable. */
  private fit(item: T): T | null {
    const { itemSchema, maxItemBytes = DEFAULT_MAX_ITEM_BYTES } = this.options;
    const text = jsonText(item);
    if (text !== null && text.length <= maxItemBytes) return item;

    const cut = text === null ? null : truncateToFit(item, maxItemBytes);
    if (!v.is(itemSchema, cut)) {
      this.count('totalDropped', 1);
      this.log.warn('Item descartado por não caber no teto de bytes', {
        maxItemBytes,
        totalDropped: this.totalDropped,
      });
      return null;
    }
    this.count('totalTruncated', 1);
    this.log.warn('Item truncado por exceder o teto de bytes', {
      maxItemBytes,
      totalTruncated: this.totalTruncated,
    });
    return cut;
  }

  private makeRoom(): void {
    const evictedPriority = this.evictOne();
    this.evictionsSinceLog += 1;
    this.count('totalDropped', 1);
    if (this.overflowLog.isWithin(PersistentQueueCore.OVERFLOW_LOG_INTERVAL_MS)) return;
    this.log.warn('Fila cheia - descartando eventos antigos (coalescido)', {
      droppedSinceLastLog: this.evictionsSinceLog,
      totalDropped: this.totalDropped,
      evictedPriority,
      maxSize: this.options.maxSize,
    });
    this.overflowLog.start();
    this.evictionsSinceLog = 0;
  }

  private indexOfKey(key: string): number {
    const { keyOf } = this.options;
    return keyOf ? this.queue.findIndex((item) => keyOf(item) === key) : -1;
  }

  private counted(counter: Counter): number {
    const value = this.meta[counter];
    return typeof value === 'number' ? value : 0;
  }

  private count(counter: Counter, by: number): void {
    this.meta[counter] = this.counted(counter) + by;
    this.hasNewMeta = true;
  }
}
