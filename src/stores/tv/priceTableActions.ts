import { errorText } from '../../lib/errorText';
import { guarded } from '../../lib/guarded';
import { isRecord } from '../../lib/records';
import { sleep } from '../../lib/sleep';
import { httpService, type PriceTableRecord } from '../../services/http/httpService';
import { getLogger } from '../../services/logging/getLogger';
import { persistenceService } from '../../services/persistenceService';
import type { PriceTableActions, TVStoreApi } from './state';

const log = getLogger('tv-store');

const FIRST_RETRY_MS = 2_000;
const CACHE_TTL_MS = 86_400_000;

/** What kind of content the screen shows, and its price table. Both survive a restart, together. */
export function createPriceTableActions(store: TVStoreApi): PriceTableActions {
  const { getState: get, setState: set } = store;
  // Fetches overlap while somebody edits prices, and an old answer can come after a newer one.
  let begunFetches = 0;
  let newestShown = 0;

  return {
    async fetchPriceTable(retries = 3) {
      const { authenticated, token, tvId } = get();
      if (!authenticated || !token || !tvId) {
        log.warn('fetchPriceTable: requisitos não atendidos', {
          authenticated,
          hasToken: Boolean(token),
          hasTvId: Boolean(tvId),
        });
        return;
      }
      const turn = ++begunFetches;
      set({ isRefreshingPriceTable: true });
      const table = await fetchWithRetries(tvId, retries, () => get().authenticated && get().tvId === tvId);
      if (!table || turn < newestShown) {
        set({ isRefreshingPriceTable: false });
        return;
      }
      newestShown = turn;
      set({
        isRefreshingPriceTable: false,
        priceTable: table,
        priceTableCache: {
          tvId,
          data: table,
          timestamp: Date.now(),
          version: table.updatedAt ?? new Date().toISOString(),
        },
        priceTableCacheExpired: false,
        priceTableCacheAge: 0,
      });
      await guarded(log.warn, 'Failed to persist price table', () => persist(store));
    },

    async switchToConfigMode(configMode) {
      if (get().configMode === configMode) {
        log.debug('Config mode already set - skipping', { configMode });
        return;
      }
      set({ configMode });
      await guarded(log.warn, 'Failed to persist config mode', () => persist(store));
      const { authenticated, tvId, fetchPriceTable } = get();
      if (configMode === 'price_table' && authenticated && tvId) void fetchPriceTable();
    },

    async hydratePriceTableFromCache() {
      await guarded(log.warn, 'Failed to hydrate price table from cache', () => hydrate(store));
    },
  };
}

/** Null when no attempt succeeds, or when the screen has changed hands meanwhile. */
async function fetchWithRetries(
  tvId: string,
  retries: number,
  isStillWanted: () => boolean,
): Promise<PriceTableRecord | null> {
  for (let attempt = 1; attempt <= retries; attempt += 1) {
    try {
      const table = await httpService.getPriceTable(tvId);
      return isStillWanted() ? table : null;
    } catch (error) {
      log.warn(`Price table fetch attempt ${attempt}/${retries} failed`, { error: errorText(error) });
    }
    if (attempt < retries) await sleep(FIRST_RETRY_MS * attempt);
    if (!isStillWanted()) return null;
  }
  log.error('All retry attempts failed for price table fetch');
  return null;
}

function persist(store: TVStoreApi): Promise<void> {
  const { configMode, priceTable, priceTableCache } = store.getState();
  return persistenceService.savePriceTableData(configMode, priceTable, priceTableCache?.version ?? null);
}

async function hydrate(store: TVStoreApi): Promise<void> {
  const { getState: get, setState: set } = store;
  const stored = await persistenceService.loadPriceTableData();
  if (!stored) {
    log.debug('No cached price table data');
    return;
  }
  const { configMode, priceTable, metadata } = stored;
  const priceTableCacheAge = metadata ? Date.now() - metadata.cachedAt : Infinity;
  const priceTableCacheExpired = priceTableCacheAge > CACHE_TTL_MS;
  set({ configMode });

  const { connected, tvId, fetchPriceTable } = get();
  if (priceTableCacheExpired && connected) {
    set({ priceTableCacheExpired, priceTableCacheAge });
    await fetchPriceTable();
  } else if (isStoredPriceTable(priceTable)) {
    if (priceTableCacheExpired) log.warn('Using expired cache (offline mode)', { ageMs: priceTableCacheAge });
    set({
      priceTable,
      priceTableCache: {
        tvId: tvId || priceTable.tvId,
        data: priceTable,
        timestamp: metadata?.cachedAt ?? Date.now(),
        version: metadata?.version ?? 'unknown',
      },
      priceTableCacheExpired,
      priceTableCacheAge,
    });
  } else {
    log.warn('No usable cache - waiting for fetch');
    set({
      priceTable: null,
      priceTableCache: null,
      priceTableCacheExpired: false,
      priceTableCacheAge: 0,
    });
  }
}

/** The player wrote the table itself, so what has its outline is one. */
function isStoredPriceTable(value: unknown): value is PriceTableRecord {
  return (
    isRecord(value) &&
    typeof value['id'] === 'string' &&
    typeof value['tvId'] === 'string' &&
    Array.isArray(value['sections'])
  );
}
