import { Listeners } from '../../../lib/Listeners';

/**
 * What the blocks of one canvas tell each other: price tables which section they show, product blocks which product, so
 * that no two show the same one and its row lights up. Nothing here redraws the canvas.
 */
export class CanvasCoordinator {
  private version = 0;
  /** By block; the one that has stood longest comes first. */
  private readonly tableCategory = new Map<string, string>();
  private readonly listeners = new Listeners();
  private readonly blockOrdinal = new Map<string, number>();
  private readonly activeByBlock = new Map<string, string>();
  private readonly rows = new Listeners<[key: string, isShown: boolean]>();

  readonly getVersion = (): number => this.version;

  /** Hears of every change of a table's section. Returns the way to leave. */
  readonly subscribe = (listener: () => void): (() => void) => this.listeners.add(listener);

  /** Null when the table has no single section on show. */
  publishTableCategory(blockId: string, category: string | null): void {
    if (category === (this.tableCategory.get(blockId) ?? null)) return;
    if (category === null) this.tableCategory.delete(blockId);
    else this.tableCategory.set(blockId, category);
    this.version += 1;
    this.listeners.tell();
  }

  getSyncCategory(): string | null {
    const [first] = this.tableCategory.values();
    return first ?? null;
  }

  /** Counts the product blocks in the order in which they are first drawn. A block keeps its number. */
  getBlockOrdinal(blockId: string): number {
    const ordinal = this.blockOrdinal.get(blockId) ?? this.blockOrdinal.size;
    this.blockOrdinal.set(blockId, ordinal);
    return ordinal;
  }

  /** Takes a `productMatchKey`, or null when the block shows no product. */
  publishActiveProduct(blockId: string, key: string | null): void {
    const former = this.activeByBlock.get(blockId) ?? null;
    if (former === key) return;
    const wasShown = key !== null && this.isShown(key);
    if (key === null) this.activeByBlock.delete(blockId);
    else this.activeByBlock.set(blockId, key);
    if (former !== null && !this.isShown(former)) this.rows.tell(former, false);
    if (key !== null && !wasShown) this.rows.tell(key, true);
  }

  /** Tells at once whether some block shows the product, and then every change. Returns the way to leave. */
  subscribeHighlight(key: string, listener: (isShown: boolean) => void): () => void {
    const leave = this.rows.add((changed, isShown) => {
      if (changed === key) listener(isShown);
    });
    listener(this.isShown(key));
    return leave;
  }

  private isShown(key: string): boolean {
    return [...this.activeByBlock.values()].includes(key);
  }
}
