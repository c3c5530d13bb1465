import * as v from 'valibot';

import { errorText } from '../../../lib/errorText';
import type { KeyValueStore } from '../../../platform';
import { getLogger } from '../../logging/getLogger';
import type { HttpCacheMetadata } from './conditionalRequest';

const log = getLogger('http-cache-store');

const ETAG_CACHE_KEY = 'media_cache_etags';
const MAX_HTTP_CACHE_SIZE = 1_000;
const SAVE_DELAY_MS = 10_000;

const recordsSchema = v.array(
  v.object({
    etag: v.exactOptional(v.string()),
    lastModified: v.exactOptional(v.string()),
    cachedAt: v.number(),
    urlHash: v.string(),
  }),
);

/** How the server told each file from its other versions. A full store forgets what was set longest ago. */
export class HttpCacheMetadataStore {
  private readonly records = new Map<string, HttpCacheMetadata>();
  private saving: ReturnType<typeof setTimeout> | null = null;

  constructor(
    private readonly storage: KeyValueStore,
    private readonly maxSize = MAX_HTTP_CACHE_SIZE,
  ) {}

  get size(): number {
    return this.records.size;
  }

  get(hash: string): HttpCacheMetadata | undefined {
    return this.records.get(hash);
  }

  set(hash: string, record: HttpCacheMetadata): void {
    this.records.delete(hash);
    const [oldest] = this.records.keys();
    if (oldest !== undefined && this.records.size >= this.maxSize) {
      this.records.delete(oldest);
      log.debug('LRU eviction httpCacheMetadata - removendo entrada mais antiga', {
        evictedHash: oldest.slice(0, 8),
      });
    }
    this.records.set(hash, record);
  }

  delete(hash: string): void {
    this.records.delete(hash);
  }

  /** Also what is stored. */
  async clear(): Promise<void> {
    if (this.saving) clearTimeout(this.saving);
    this.saving = null;
    this.records.clear();
    await this.storage.remove(ETAG_CACHE_KEY);
  }

  /** Never rejects. */
  async load(): Promise<void> {
    try {
      const text = await this.storage.get(ETAG_CACHE_KEY);
      if (text === null) return;
      const stored = v.safeParse(v.pipe(v.string(), v.parseJson(), recordsSchema), text);
      if (!stored.success) {
        log.warn('ETags schema validation failed - clearing corrupted cache', {
          issues: stored.issues.length,
        });
        await this.storage.remove(ETAG_CACHE_KEY);
        return;
      }
      // A download may have been quicker than the storage.
      const unknown = stored.output.filter(({ urlHash }) => urlHash && !this.records.has(urlHash));
      for (const record of unknown) this.set(record.urlHash, record);
      log.debug('ETags carregados', { count: stored.output.length });
    } catch (error) {
      log.warn('Erro ao carregar ETags', { error: errorText(error) });
    }
  }

  /** Gathers the downloads of a new playlist into few writes: each writes all records. */
  saveSoon(): void {
    this.saving ??= setTimeout(() => {
      this.saving = null;
      void this.save();
    }, SAVE_DELAY_MS);
  }

  /** Never rejects. */
  async save(): Promise<void> {
    try {
      await this.storage.set(ETAG_CACHE_KEY, JSON.stringify([...this.records.values()]));
    } catch (error) {
      log.warn('Erro ao salvar ETags', { error: errorText(error) });
    }
  }
}
