import * as v from 'valibot';

import type { TVConfigMode } from '../../../constants/configModes';
import { errorText } from '../../../lib/errorText';
import type { KeyValueStore } from '../../../platform';
import { getLogger } from '../../logging/getLogger';
import { PriceTableDataSchema, type PriceTableData } from '../records';

const KEY = '@quenvaris:price_table_data';
const HOUR_MS = 3_600_000;
const STALE_AFTER_MS = 24 * HOUR_MS;

const log = getLogger('persistence-service');

/** The price table as last shown, for a start without network. */
export class PriceTableStore {
  constructor(private readonly storage: KeyValueStore) {}

  async save(configMode: TVConfigMode, priceTable: unknown, version: string | null): Promise<void> {
    try {
      const metadata = priceTable === null ? null : { version, cachedAt: Date.now() };
      await this.storage.set(KEY, JSON.stringify({ configMode, priceTable, metadata }));
      log.debug('Price table data saved', { configMode });
    } catch (error) {
      log.error('Error saving price table data', { error: errorText(error) });
      throw error;
    }
  }

  /** Never rejects. */
  async load(): Promise<(PriceTableData & { isStale: boolean }) | null> {
    try {
      const text = await this.storage.get(KEY);
      if (text === null) {
        log.debug('No price table data found');
        return null;
      }
      const checked = v.safeParse(PriceTableDataSchema, JSON.parse(text));
      if (!checked.success) {
        log.warn('Price table data schema invalid', { issues: checked.issues.length });
        return null;
      }
      const ageMs = Date.now() - (checked.output.metadata?.cachedAt ?? -Infinity);
      log.debug('Price table data loaded', { ageHours: Math.floor(ageMs / HOUR_MS) });
      return { ...checked.output, isStale: ageMs < 0 || ageMs > STALE_AFTER_MS };
    } catch (error) {
      log.error('Error loading price table data', { error: errorText(error) });
      return null;
    }
  }
}
