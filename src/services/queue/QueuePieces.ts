import { errorText } from '../../lib/errorText';
import type { KeyValueStore } from '../../platform';

/** What older and newer televisions say of a text above 2 MB. The logic before this one has written such. */
const TOO_BIG = /row too big|couldn't read row/i;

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
  constructor(
    private readonly key: string,
    private readonly storage: KeyValueStore,
  ) {}

  /** Rejects when it can't even tell which pieces there are. */
  async read(): Promise<StoredPieces> {
    const pieces = await this.list();
    const texts = await this.readAll(pieces);
    const unreadable = pieces.filter((piece) => !texts.has(piece));
    return { texts, firstFree: Math.max(-1, ...unreadable) + 1 };
  }

  async list(): Promise<number[]> {
    const keys = await this.storage.keys();
    return keys.flatMap((key) => this.pieceOf(key) ?? []).sort((a, b) => a - b);
  }

  readonly keyOf = (piece: number): string => (piece === 0 ? this.key : `${this.key}:${piece}`);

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
      // Whatever fails on its own, too, is left out, which the caller sees. What will always fail is as good as empty.
      const readAlone = async (piece: number) => {
        try {
          await readInto([piece]);
        } catch (error) {
          if (TOO_BIG.test(errorText(error))) texts.set(piece, '');
        }
      };
      await Promise.all(pieces.map(readAlone));
    }
    return texts;
  }

  private pieceOf(key: string): number | null {
    if (key === this.key) return 0;
    const number = key.startsWith(`${this.key}:`) ? key.slice(this.key.length + 1) : '';
    return /^\d+$/.test(number) ? Number(number) : null;
  }
}
