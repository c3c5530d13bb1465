import * as v from 'valibot';

import type { TVConfigMode } from '../../../constants/configModes';
import { errorText } from '../../../lib/errorText';
import type { KeyValueStore } from '../../../platform';
import { getLogger } from '../../logging/getLogger';
import { PriceTableDataSchema, type PriceTableData } from '../records';

const KEY = '@quenvaris:price_table_data';
const HOUR_MS = 3_600_000;
const STALE_AFTER_MS = 24 * HOUR_MS;

const StoredText = v.pipe(v.string(), v.parseJson(), PriceTableDataSchema);

const log = getLogger('persistence-service');

/** What kind of content the screen shows, and its price table as last shown, for a start without network. */
export class PriceTableStore {
  constructor(private readonly storage: KeyValueStore) {}

  async save(configMode: TVConfigMode, priceTable: unknown, version: string | null): Promise<void> {
    const metadata = priceTable === null ? null : { version, cachedAt: Date.now() };
    await this.write(async () => ({ configMode, priceTable, metadata }));
  }

  /** The table stays as it is stored. */
  async saveMode(configMode: TVConfigMode): Promise<void> {
    await this.write(async () => ({ priceTable: null, metadata: null, ...(await this.read()), configMode }));
  }

  /** Never rejects. */
  async load(): Promise<(PriceTableData & { isStale: boolean }) | null> {
    try {
      const stored = await this.read();
      if (!stored) return null;
      const ageMs = Date.now() - (stored.metadata?.cachedAt ?? -Infinity);
      log.debug('Price table data loaded', { ageHours: Math.floor(ageMs / HOUR_MS) });
      return { ...stored, isStale: ageMs < 0 || ageMs > STALE_AFTER_MS };
    } catch (error) {
      log.error('Error loading price table data', { error: errorText(error) });
      return null;
    }
  }

  /** Null when none is stored, or nothing that can be used. */
  private async read(): Promise<PriceTableData | null> {
    const text = await this.storage.get(KEY);
    if (text === null) {
      log.debug('No price table data found');
      return null;
    }
    const checked = v.safeParse(StoredText, text);
    if (!checked.success) log.warn('Price table data schema invalid', { issues: checked.issues.length });
    return checked.success ? checked.output : null;
  }

  private async write(make: () => Promise<PriceTableData>): Promise<void> {
    try {
      const data = await make();
      await this.storage.set(KEY, JSON.stringify(data));
      log.debug('Price table data saved', { configMode: data.configMode });
    } catch (error) {
      log.error('Error saving price table data', { error: errorText(error) });
      throw error;
    }
  }
}
