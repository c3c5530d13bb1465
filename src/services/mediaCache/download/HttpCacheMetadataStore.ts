import * as v from 'valibot';

import { BoundedMap } from '../../../lib/BoundedMap';
import { errorText } from '../../../lib/errorText';
import { guarded } from '../../../lib/guarded';
import type { KeyValueStore } from '../../../platform';
import { getLogger } from '../../logging/getLogger';
import { ACCOUNT_KEYS } from '../../persistence/storedKeys';
import type { HttpCacheMetadata } from './conditionalRequest';

const log = getLogger('http-cache-store');

const ETAG_CACHE_KEY = ACCOUNT_KEYS.MEDIA_CACHE_ETAGS;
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
  private readonly records = new BoundedMap<HttpCacheMetadata>(MAX_HTTP_CACHE_SIZE, (hash) =>
    log.debug('LRU eviction httpCacheMetadata - removendo entrada mais antiga', {
      evictedHash: hash.slice(0, 8),
    }),
  );
  private saving: ReturnType<typeof setTimeout> | null = null;

  constructor(private readonly storage: KeyValueStore) {}

  get(hash: string): HttpCacheMetadata | undefined {
    return this.records.get(hash);
  }

  /** Null when the server has told nothing that a later request could ask about. */
  set(hash: string, record: HttpCacheMetadata | null): void {
    if (record) this.records.set(hash, record);
    else this.records.delete(hash);
    this.saveSoon();
  }

  delete(hash: string): void {
    this.records.delete(hash);
  }

  /** Forgets what was told before the date, in milliseconds since the epoch; gives its number. */
  deleteOlderThan(date: number): number {
    const old = [...this.records.values()].filter(({ cachedAt }) => cachedAt < date);
    for (const { urlHash } of old) this.records.delete(urlHash);
    if (old.length > 0) this.saveSoon();
    return old.length;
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
        const { issues } = stored;
        if (issues[0].type === 'parse_json') log.warn('ETags JSON inválido - limpando cache corrompido');
        else log.warn('ETags schema validation failed - clearing corrupted cache', { issues: issues.length });
        await this.storage.remove(ETAG_CACHE_KEY);
        return;
      }
      // A download may have been quicker than the storage.
      const unknown = stored.output.filter(({ urlHash }) => urlHash && !this.records.has(urlHash));
      for (const record of unknown) this.records.set(record.urlHash, record);
      log.debug('ETags carregados', { count: stored.output.length });
    } catch (error) {
      log.warn('Erro ao carregar ETags', { error: errorText(error) });
    }
  }

  /** Gathers the downloads of a new playlist into few writes: each writes all records. */
  private saveSoon(): void {
    this.saving ??= setTimeout(() => {
      this.saving = null;
      void guarded(log.warn, 'Erro ao salvar ETags', () =>
        this.storage.set(ETAG_CACHE_KEY, JSON.stringify([...this.records.values()])),
      );
    }, SAVE_DELAY_MS);
  }
}
