import { errorText } from '../../lib/errorText';
import { uptimeMs } from '../../lib/Stopwatch';
import { getLogger } from '../logging/getLogger';
import { safeJsonParse } from './safeJsonParse';
import { StorageRoute } from './StorageRoute';
import { ACCOUNT_KEYS, DEVICE_KEYS } from './storedKeys';

export type BatchStorageOperation =
  { key: string; operation: 'get' } | { key: string; operation: 'set'; value: string };

export interface BatchStorageResult {
  key: string;
  /** What was read or written. */
  value: string | null;
  /** Only of an operation that failed. */
  error?: string;
}

/** What the player finds at its start, as its owners have stored it; null for what isn't there. */
export type StoreSettingsBatch = Record<keyof typeof SETTINGS, unknown>;

/** Each belongs to a store of its own, which reads it by itself too. */
const SETTINGS = {
  audio: ACCOUNT_KEYS.AUDIO_SETTINGS,
  orientation: DEVICE_KEYS.ORIENTATION,
  auth: ACCOUNT_KEYS.TV_DATA,
  priceTable: ACCOUNT_KEYS.PRICE_TABLE,
} as const;

const log = getLogger('batch');

/** Reads or writes several stored values at once. One that fails leaves the others alone. */
export class BatchStorageService {
  constructor(private readonly route = new StorageRoute()) {}

  /** In the order of the operations. Never rejects. */
  async batchOperation(operations: readonly BatchStorageOperation[]): Promise<BatchStorageResult[]> {
    log.info(`Executando ${operations.length} operações em lote`);
    const startedAt = uptimeMs();
    const results = await Promise.all(operations.map((operation) => this.run(operation)));
    const elapsedMs = uptimeMs() - startedAt;
    const errorCount = results.filter(({ error }) => error !== undefined).length;
    log.info(`Lote concluído em ${Math.round(elapsedMs)}ms`, {
      totalOperations: operations.length,
      successCount: operations.length - errorCount,
      errorCount,
    });
    return results;
  }

  async loadAllStoreSettings(): Promise<StoreSettingsBatch> {
    const results = await this.batchOperation(
      Object.values(SETTINGS).map((key) => ({ key, operation: 'get' })),
    );
    const [audio, orientation, auth, priceTable] = results.map(({ value }) => parseStorageValue(value));
    return { audio, orientation, auth, priceTable };
  }

  /** Leaves alone what the batch doesn't name. */
  async saveAllStoreSettings(batch: Partial<StoreSettingsBatch>): Promise<void> {
    const parts = [
      [SETTINGS.audio, batch.audio],
      [SETTINGS.orientation, batch.orientation],
      [SETTINGS.auth, batch.auth],
      [SETTINGS.priceTable, batch.priceTable],
    ] as const;
    const operations = parts.flatMap(([key, value]): BatchStorageOperation[] =>
      value == null ? [] : [{ key, operation: 'set', value: JSON.stringify(value) }],
    );
    if (operations.length > 0) await this.batchOperation(operations);
  }

  private async run(operation: BatchStorageOperation): Promise<BatchStorageResult> {
    const { key } = operation;
    try {
      if (operation.operation === 'get') return { key, value: await this.route.getStorageItem(key) };
      await this.route.setStorageItem(key, operation.value);
      return { key, value: operation.value };
    } catch (error) {
      return { key, value: null, error: errorText(error) };
    }
  }
}

export const batchStorageService = new BatchStorageService();

/** Null for nothing, and for what isn't JSON. */
export function parseStorageValue(text?: string | null): unknown {
  return text ? safeJsonParse(text, null) : null;
}
