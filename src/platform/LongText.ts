import { utf8Size } from '../lib/utf8Size';
import type { KeyValueStore } from './storage';

/** A television can't read back more than 2 MB at once, its key and some book-keeping included. */
const MOST_BYTES = 2_000_000;
/** A character takes up to three bytes. */
const PIECE_LENGTH = 500_000;
const IN_PIECES = /^pieces:(\d+)$/;

/**
 * A text of any length under one key. Only one that couldn't be read back lies in pieces beside it: the logic before
 * this one, to which a television returns when an update fails, knows nothing of them.
 */
export class LongText {
  constructor(
    readonly key: string,
    private readonly storage: KeyValueStore,
  ) {}

  async read(): Promise<string | null> {
    const text = await this.storage.get(this.key);
    const count = Number(IN_PIECES.exec(text ?? '')?.[1] ?? 0);
    if (count === 0) return text;
    const keys = this.pieceKeys(count);
    const pieces = await this.storage.getMany(keys);
    return keys.map((key) => pieces.get(key) ?? '').join('');
  }

  /** All of it is written, or nothing. */
  async write(text: string): Promise<void> {
    // Those of the text before give their room to this one.
    const entries = new Map((await this.storedPieces()).map((key) => [key, '']));
    if (utf8Size(text) <= MOST_BYTES) {
      entries.set(this.key, text);
    } else {
      const pieces = cut(text);
      this.pieceKeys(pieces.length).forEach((key, index) => entries.set(key, pieces[index] ?? ''));
      entries.set(this.key, `pieces:${pieces.length}`);
    }
    await this.storage.setMany(entries);
  }

  async remove(): Promise<void> {
    await this.storage.removeMany([this.key, ...(await this.storedPieces())]);
  }

  private async storedPieces(): Promise<string[]> {
    return (await this.storage.keys()).filter((key) => key.startsWith(`${this.key}:`));
  }

  private pieceKeys(count: number): string[] {
    return Array.from({ length: count }, (_, index) => `${this.key}:${index}`);
  }
}

function cut(text: string): string[] {
  const pieces: string[] = [];
  let start = 0;
  do {
    let end = start + PIECE_LENGTH;
    // The halves of an emoji can't be stored apart.
    if (/[\uD800-\uDBFF]/.test(text.charAt(end - 1))) end -= 1;
    pieces.push(text.slice(start, end));
    start = end;
  } while (start < text.length);
  return pieces;
}
