import type { KeyValueStore } from './storage';

/** A television can't read back more than 2 MB at once, and a character takes up to three bytes. */
const PIECE_LENGTH = 500_000;
const IN_PIECES = /^pieces:(\d+)$/;

/** A text of any length under one key. A long one lies in pieces beside it, written all together or not at all. */
export class LongText {
  constructor(
    private readonly key: string,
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

  async write(text: string): Promise<void> {
    const pieces = cut(text);
    if (pieces.length === 1) return this.storage.set(this.key, text);
    const entries = this.pieceKeys(pieces.length).map((key, index) => [key, pieces[index] ?? ''] as const);
    await this.storage.setMany(new Map([[this.key, `pieces:${pieces.length}`], ...entries]));
  }

  async remove(): Promise<void> {
    const keys = await this.storage.keys();
    await this.storage.removeMany(keys.filter((key) => key === this.key || key.startsWith(`${this.key}:`)));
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
