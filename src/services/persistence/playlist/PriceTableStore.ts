import * as v from 'valibot';

import { isTVConfigMode, type TVConfigMode } from '../../../constants/configModes';
import { inTime } from '../../../lib/inTime';
import type { Files, KeyValueStore } from '../../../platform';
import { getLogger } from '../../logging/getLogger';
import { PriceTableDataSchema, type PriceTableData } from '../records';
import { StoredFact, textUnder } from '../StoredFact';
import { TextFile } from '../TextFile';
import { ACCOUNT_KEYS } from '../storedKeys';

const HOUR_MS = 3_600_000;
const STALE_AFTER_MS = 24 * HOUR_MS;
/** A store that refuses for so long may do so for hours. */
const REFUSING_MS = 30_000;

const StoredText = v.pipe(v.string(), v.parseJson(), PriceTableDataSchema);

export type StoredPriceTable = PriceTableData & { isStale: boolean };

const REFUSED = 'The storage refuses it for now';

const log = getLogger('persistence-service');

/** What kind of content the screen shows, and its price table as last shown, for a start without network. */
export class PriceTableStore {
  private readonly data: StoredFact<PriceTableData>;
  /** The server tells of a mode once, and some televisions delete a key-value store that they can't open at once. */
  private readonly modeCopy: StoredFact<string>;

  constructor(storage: KeyValueStore, files: Files) {
    this.data = new StoredFact(textUnder(ACCOUNT_KEYS.PRICE_TABLE, storage), {
      parse,
      onUnread: (context) => log.error('Error loading price table data', context),
      onUnwritten: (context) => log.error('Error saving price table data', context),
    });
    this.modeCopy = new StoredFact(new TextFile('quenvaris-mode.txt', files), {
      parse: (text) => text,
      format: (text) => text,
      onUnread: (context) => log.warn('Cópia do modo de exibição ilegível', context),
      onUnwritten: (context) => log.warn('Cópia do modo de exibição não gravada', context),
    });
  }

  /** Rejects when the disk doesn't take it at once. It gets it later. */
  async save(configMode: TVConfigMode, priceTable: unknown, version: string | null): Promise<void> {
    const metadata = priceTable === null ? null : { version, cachedAt: Date.now() };
    if (!(await this.data.set({ configMode, priceTable, metadata }))) throw new Error(REFUSED);
    log.debug('Price table data saved', { configMode });
  }

  /** The table stays as it is stored. Rejects in the same way. */
  async saveMode(configMode: TVConfigMode, tvId: string): Promise<void> {
    void this.modeCopy.set(`${tvId} ${configMode}`);
    const change = (stored: PriceTableData | null) => ({
      priceTable: null,
      metadata: null,
      ...stored,
      configMode,
    });
    if (!(await this.data.change(change))) throw new Error(REFUSED);
  }

  /** Answers when the disk does. Never rejects. */
  async load(): Promise<StoredPriceTable | null> {
    return judge(await this.data.read());
  }

  /** Undefined when the disk fails. Never rejects. */
  async loadNow(): Promise<StoredPriceTable | null | undefined> {
    const stored = await this.data.readNow();
    return stored === undefined ? undefined : judge(stored);
  }

  /** For a start that has missed it. Null when no place tells it. A store that goes on refusing counts as lost. Never rejects. */
  async findLostMode(tvId: string): Promise<TVConfigMode | null> {
    const copied = await this.modeCopy.read();
    const stored = await inTime(this.data.read(), REFUSING_MS, null);
    if (stored) {
      // A disk that was full when the mode changed has kept the old one here.
      const current = `${tvId} ${stored.configMode}`;
      if (copied !== current) void this.modeCopy.set(current);
      return stored.configMode;
    }
    // As it is by now: the owner may have changed the mode meanwhile.
    const [owner, mode] = (await this.modeCopy.read())?.split(' ') ?? [];
    return owner === tvId && isTVConfigMode(mode) ? mode : null;
  }

  async forget(): Promise<void> {
    await Promise.all([this.data.set(null), this.modeCopy.set(null)]);
  }
}

function judge(stored: PriceTableData | null): StoredPriceTable | null {
  if (!stored) {
    log.debug('No price table data found');
    return null;
  }
  const ageMs = Date.now() - (stored.metadata?.cachedAt ?? -Infinity);
  log.debug('Price table data loaded', { ageHours: Math.floor(ageMs / HOUR_MS) });
  return { ...stored, isStale: ageMs < 0 || ageMs > STALE_AFTER_MS };
}

function parse(text: string): PriceTableData | null {
  const checked = v.safeParse(StoredText, text);
  if (!checked.success) log.warn('Price table data schema invalid', { issues: checked.issues.length });
  return checked.success ? checked.output : null;
}
