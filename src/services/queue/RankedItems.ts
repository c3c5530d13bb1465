interface Entry<T> {
  item: T;
  text: string;
  priority: number;
}

/**
 * The items of a queue, the oldest first. The JSON text and the priority of each are worked out once, when it comes
 * in: a full queue is written and searched at every new item, and has thousands.
 */
export class RankedItems<T> {
  private entries: Entry<T>[] = [];

  constructor(private readonly priorityOf: (item: T) => number) {}

  get length(): number {
    return this.entries.length;
  }

  get items(): T[] {
    return this.entries.map(({ item }) => item);
  }

  get texts(): string[] {
    return this.entries.map(({ text }) => text);
  }

  findIndex(matches: (item: T) => boolean): number {
    return this.entries.findIndex(({ item }) => matches(item));
  }

  takeFront(count: number): T[] {
    return this.entries.slice(0, count).map(({ item }) => item);
  }

  replaceAll(items: readonly T[]): void {
    this.entries = items.map((item) => this.entryOf(item, JSON.stringify(item)));
  }

  /** `text` is the item's JSON text. */
  push(item: T, text: string): void {
    this.entries.push(this.entryOf(item, text));
  }

  replaceAt(index: number, item: T, text: string): void {
    this.entries[index] = this.entryOf(item, text);
  }

  removeWhere(matches: (item: T) => boolean): void {
    this.entries = this.entries.filter(({ item }) => !matches(item));
  }

  /** Removes the oldest of the least valuable items and returns its priority. */
  removeLowest(): number | undefined {
    const lowest = this.entries.reduce((least, { priority }) => Math.min(least, priority), Infinity);
    const position = this.entries.findIndex(({ priority }) => priority === lowest);
    const [removed] = this.entries.splice(position, 1);
    return removed?.priority;
  }

  /** Removes that many of the least valuable items, the older first among equals. */
  removeLowestOf(count: number): void {
    // Sorting is stable: equals stay in the order of their age.
    const ranking = [...this.entries].sort((a, b) => a.priority - b.priority);
    const leaving = new Set(ranking.slice(0, count));
    this.entries = this.entries.filter((entry) => !leaving.has(entry));
  }

  private entryOf(item: T, text: string): Entry<T> {
    return { item, text, priority: this.priorityOf(item) };
  }
}
