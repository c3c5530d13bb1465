import { utf8Size } from '../../lib/utf8Size';

/** What one stored text of a queue may hold: few enough that a new item costs little to write. */
const PIECE_BYTES = 16_384;

interface Entry<T> {
  item: T;
  /** Of its JSON text, as it is stored. */
  bytes: number;
  priority: number;
  piece: number;
}

/** What lay in one stored text. */
export interface LoadedPiece<T> {
  piece: number;
  items: readonly T[];
  /** Something else lay there too, which is to go with the next write. */
  hasLosses: boolean;
}

/**
 * The items of a queue, the oldest first, and the piece of storage in which each lies. It knows which pieces have
 * changed, so that a long queue isn't written whole at every new item.
 */
export class QueueItems<T> {
  private entries: Entry<T>[] = [];
  private changed = new Set<number>();
  /** The pieces before it may hold what couldn't be read. */
  private firstFree = 0;
  private total = 0;

  constructor(private readonly priorityOf: (item: T) => number) {}

  get length(): number {
    return this.entries.length;
  }

  /** Of all their JSON texts. */
  get bytes(): number {
    return this.total;
  }

  get items(): T[] {
    return this.entries.map(({ item }) => item);
  }

  load(pieces: readonly LoadedPiece<T>[], firstFree: number): void {
    this.entries = pieces.flatMap(({ piece, items }) => items.map((item) => this.entryOf(item, piece)));
    this.total = this.entries.reduce((sum, { bytes }) => sum + bytes, 0);
    this.changed = new Set(pieces.filter(({ hasLosses }) => hasLosses).map(({ piece }) => piece));
    this.firstFree = firstFree;
  }

  /** Frees also the pieces that couldn't be read. */
  clear(): void {
    this.keep(() => false);
    this.firstFree = 0;
  }

  /** Has the piece written again, though its items are the same. */
  touch(piece: number): void {
    this.changed.add(piece);
  }

  /** The items of every piece that has changed since the last call; none for a piece that is to go. */
  takeChanges(): Map<number, T[]> {
    const changes = new Map<number, T[]>([...this.changed].map((piece) => [piece, []]));
    if (changes.size > 0) for (const { piece, item } of this.entries) changes.get(piece)?.push(item);
    this.changed.clear();
    return changes;
  }

  findIndex(matches: (item: T) => boolean): number {
    return this.entries.findIndex(({ item }) => matches(item));
  }

  takeFront(count: number): T[] {
    return this.entries.slice(0, count).map(({ item }) => item);
  }

  push(item: T): void {
    const entry = this.entryOf(item, Math.max(this.entries.at(-1)?.piece ?? 0, this.firstFree));
    const neighbours = this.bytesOfLast(entry.piece);
    if (neighbours > 0 && neighbours + entry.bytes > PIECE_BYTES) entry.piece += 1;
    this.entries.push(entry);
    this.total += entry.bytes;
    this.changed.add(entry.piece);
  }

  replaceAll(items: readonly T[]): void {
    this.keep(() => false);
    for (const item of items) this.push(item);
  }

  replaceAt(index: number, item: T): void {
    const replaced = this.entries[index];
    if (!replaced) return;
    const entry = this.entryOf(item, replaced.piece);
    this.entries[index] = entry;
    this.total += entry.bytes - replaced.bytes;
    this.changed.add(entry.piece);
  }

  removeWhere(matches: (item: T) => boolean): void {
    this.keep(({ item }) => !matches(item));
  }

  /** Removes the oldest of the least valuable items and returns its priority. */
  removeLowest(): number | undefined {
    const lowest = this.entries.reduce((least, { priority }) => Math.min(least, priority), Infinity);
    const position = this.entries.findIndex(({ priority }) => priority === lowest);
    const [removed] = this.entries.splice(position, 1);
    if (removed) this.noteRemoval(removed);
    return removed?.priority;
  }

  /** Removes that many of the least valuable items, the older first among equals. */
  removeLowestOf(count: number): void {
    // Sorting is stable: equals stay in the order of their age.
    const ranking = [...this.entries].sort((a, b) => a.priority - b.priority);
    const leaving = new Set(ranking.slice(0, count));
    this.keep((entry) => !leaving.has(entry));
  }

  /** Looks no further than that piece: the queue may be long. */
  private bytesOfLast(piece: number): number {
    let bytes = 0;
    for (let index = this.entries.length - 1; this.entries[index]?.piece === piece; index -= 1) {
      bytes += this.entries[index]?.bytes ?? 0;
    }
    return bytes;
  }

  private keep(stays: (entry: Entry<T>) => boolean): void {
    this.entries = this.entries.filter((entry) => {
      if (stays(entry)) return true;
      this.noteRemoval(entry);
      return false;
    });
  }

  private noteRemoval({ piece, bytes }: Entry<T>): void {
    this.changed.add(piece);
    this.total -= bytes;
  }

  private entryOf(item: T, piece: number): Entry<T> {
    return { item, bytes: utf8Size(JSON.stringify(item)), priority: this.priorityOf(item), piece };
  }
}
