import { getLogger } from '../../logging/getLogger';

const log = getLogger('media-cache');

/** Texts by key. A full map forgets the entry that was set longest ago; reading keeps none of them. */
export class LruStringMap {
  private readonly entries = new Map<string, string>();

  constructor(
    private readonly maxSize: number,
    private readonly label = 'lru',
  ) {}

  get size(): number {
    return this.entries.size;
  }

  get(key: string): string | undefined {
    return this.entries.get(key);
  }

  set(key: string, value: string): void {
    this.entries.delete(key);
    const [oldest] = this.entries.keys();
    if (oldest !== undefined && this.entries.size >= this.maxSize) {
      this.entries.delete(oldest);
      log.debug(`LRU eviction ${this.label} - removendo entrada mais antiga`, {
        evictedKey: oldest.slice(0, 8),
        currentSize: this.entries.size,
        maxSize: this.maxSize,
      });
    }
    this.entries.set(key, value);
  }

  clear(): void {
    this.entries.clear();
  }
}
