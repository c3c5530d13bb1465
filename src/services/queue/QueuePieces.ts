import { InTurn } from '../../lib/InTurn';
import type { KeyValueStore } from '../../platform';

/** What is stored of a queue: the texts of its pieces, in their order. */
export interface StoredPieces {
  texts: ReadonlyMap<number, string>;
  /** The pieces before it are taken, some of them perhaps by what can't be read now. */
  firstFree: number;
}

/**
 * A queue as it lies in storage: in pieces, the first under the queue's own key and the others beside it. So a new
 * item costs one small write however long the queue is, and no text outgrows what a television can read back.
 */
export class QueuePieces {
  private readonly turns = new InTurn();
  /** The newest text of each piece that no write has taken yet; null for a piece that is to go. */
  private unwritten = new Map<number, string | null>();
  private isOutdated = false;

  constructor(
    private readonly key: string,
    private readonly storage: KeyValueStore,
  ) {}

  /** Rejects when it can't even tell which pieces there are. */
  read(): Promise<StoredPieces> {
    return this.turns.run(async () => {
      await this.writeNewest();
      const pieces = await this.list();
      const texts = await this.readAll(pieces);
      const unreadable = pieces.filter((piece) => !texts.has(piece));
      return { texts, firstFree: Math.max(-1, ...unreadable) + 1 };
    });
  }

  /** Of the writes that pile up behind a slow one, the first writes for all. What fails is written with the next. */
  write(changes: ReadonlyMap<number, string | null>): Promise<void> {
    for (const [piece, text] of changes) this.unwritten.set(piece, text);
    return this.turns.run(() => this.writeNewest());
  }

  /** Removes also what couldn't be read. */
  clear(): Promise<void> {
    this.unwritten.clear();
    this.isOutdated = true;
    return this.turns.run(() => this.writeNewest());
  }

  private async writeNewest(): Promise<void> {
    if (this.isOutdated) {
      await this.storage.removeMany((await this.list()).map(this.keyOf));
      this.isOutdated = false;
    }
    const changes = this.unwritten;
    if (changes.size === 0) return;
    this.unwritten = new Map();
    const texts = [...changes].flatMap(([piece, text]) =>
      text === null ? [] : [[this.keyOf(piece), text] as const],
    );
    const gone = [...changes.keys()].filter((piece) => changes.get(piece) === null);
    try {
      if (texts.length > 0) await this.storage.setMany(new Map(texts));
      if (gone.length > 0) await this.storage.removeMany(gone.map(this.keyOf));
    } catch (error) {
      if (!this.isOutdated) this.unwritten = new Map([...changes, ...this.unwritten]);
      throw error;
    }
  }

  private async list(): Promise<number[]> {
    const keys = await this.storage.keys();
    return keys.flatMap((key) => this.pieceOf(key) ?? []).sort((a, b) => a - b);
  }

  /** One text that can't be read must not hide the others. */
  private async readAll(pieces: readonly number[]): Promise<Map<number, string>> {
    const texts = new Map<number, string>();
    const readInto = async (some: readonly number[]) => {
      const found = await this.storage.getMany(some.map(this.keyOf));
      for (const piece of some) texts.set(piece, found.get(this.keyOf(piece)) ?? '');
    };
    try {
      await readInto(pieces);
    } catch {
      // Whatever fails on its own, too, is left out, which the caller sees.
      await Promise.allSettled(pieces.map((piece) => readInto([piece])));
    }
    return texts;
  }

  private readonly keyOf = (piece: number): string => (piece === 0 ? this.key : `${this.key}:${piece}`);

  private pieceOf(key: string): number | null {
    if (key === this.key) return 0;
    const number = key.startsWith(`${this.key}:`) ? key.slice(this.key.length + 1) : '';
    return /^\d+$/.test(number) ? Number(number) : null;
  }
}
