import * as v from 'valibot';

import { isTVConfigMode, type TVConfigMode } from '../../../constants/configModes';
import { errorText } from '../../../lib/errorText';
import { guarded } from '../../../lib/guarded';
import { InTurn } from '../../../lib/InTurn';
import type { Files, KeyValueStore } from '../../../platform';
import { getLogger } from '../../logging/getLogger';
import { PriceTableDataSchema, type PriceTableData } from '../records';
import { TextFile } from '../TextFile';

const KEY = '@quenvaris:price_table_data';
const HOUR_MS = 3_600_000;
const STALE_AFTER_MS = 24 * HOUR_MS;

const StoredText = v.pipe(v.string(), v.parseJson(), PriceTableDataSchema);

const log = getLogger('persistence-service');

/** What kind of content the screen shows, and its price table as last shown, for a start without network. */
export class PriceTableStore {
  /** The server tells of a mode once, and some televisions delete a key-value store that they can't open at once. */
  private readonly modeCopy: TextFile;
  /** The disk may be busy, and nobody waits for it. */
  private readonly copyTurns = new InTurn();

  constructor(
    private readonly storage: KeyValueStore,
    files: Files,
  ) {
    this.modeCopy = new TextFile('quenvaris-mode.txt', files);
  }

  async save(configMode: TVConfigMode, priceTable: unknown, version: string | null): Promise<void> {
    const metadata = priceTable === null ? null : { version, cachedAt: Date.now() };
    await this.write(async () => ({ configMode, priceTable, metadata }));
  }

  /** The table stays as it is stored. */
  async saveMode(configMode: TVConfigMode, tvId: string): Promise<void> {
    void this.copyTurns.run(() =>
      guarded(log.warn, 'Cópia do modo de exibição não gravada', () =>
        this.modeCopy.write(`${tvId} ${configMode}`),
      ),
    );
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

  /** Null when nothing was lost. Never rejects. */
  async findLostMode(tvId: string): Promise<TVConfigMode | null> {
    if (await this.load()) return null;
    const text = await guarded(log.warn, 'Cópia do modo de exibição ilegível', () => this.modeCopy.read());
    const [owner, mode] = text?.split(' ') ?? [];
    return owner === tvId && isTVConfigMode(mode) ? mode : null;
  }

  async removeCopy(): Promise<void> {
    await this.copyTurns.run(() =>
      guarded(log.warn, 'Cópia do modo de exibição não removida', () => this.modeCopy.remove()),
    );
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
