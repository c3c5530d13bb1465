import { isPriceTableMode } from '../../constants/configModes';
import { errorText } from '../../lib/errorText';
import { guarded } from '../../lib/guarded';
import { keepTrying } from '../../lib/keepTrying';
import { isRecord } from '../../lib/records';
import { Stopwatch } from '../../lib/Stopwatch';
import { httpService, type PriceTableRecord } from '../../services/http/httpService';
import { getLogger } from '../../services/logging/getLogger';
import { persistenceService, type PriceTableData } from '../../services/persistenceService';
import type { PriceTableActions, TVStoreApi } from './state';

const log = getLogger('tv-store');

/** While somebody waits for the prices, and for as long as the screen shows old ones. */
const RETRY = { soon: { baseMs: 2_000, maxMs: 4_000 }, later: { baseMs: 8_000, maxMs: 30_000 } };
const CACHE_TTL_MS = 86_400_000;
/** For its age: what hasn't changed is written a few times a day at most. */
const STORED_AGAIN_AFTER_MS = 6 * 3_600_000;

/** What kind of content the screen shows, and its price table. Both survive a restart. */
export function createPriceTableActions(store: TVStoreApi): PriceTableActions {
  const { getState: get, setState: set } = store;
  // Requests overlap while somebody edits prices, and an old answer can come after a newer one.
  let begunRequests = 0;
  let newestShown = 0;
  const sinceStored = new Stopwatch();
  /** The disk may tell of a mode later than the server tells of another. */
  let hydrations = 0;

  async function take(fetched: PriceTableRecord, turn: number): Promise<void> {
    newestShown = turn;
    const { priceTable: held, tvId } = get();
    const isUnchanged = held !== null && JSON.stringify(held) === JSON.stringify(fetched);
    // The same object as before, so that nothing is drawn anew.
    const table = isUnchanged ? held : fetched;
    set({
      priceTable: table,
      priceTableCache: {
        tvId,
        data: table,
        timestamp: Date.now(),
        version: table.updatedAt ?? new Date().toISOString(),
      },
      priceTableCacheExpired: false,
      priceTableCacheAge: 0,
      isRefreshingPriceTable: false,
    });
    // A disk that is yet to tell the mode would lose it.
    if (hydrations > 0 || (isUnchanged && sinceStored.isWithin(STORED_AGAIN_AFTER_MS))) return;
    sinceStored.reset();
    await guarded(log.warn, 'Failed to persist price table', async () => {
      await persist(store);
      sinceStored.start();
    });
  }

  return {
    async fetchPriceTable(retries = 3, { isQuiet = false } = {}) {
      const { authenticated, token, tvId, userId } = get();
      if (!authenticated || !token || !tvId) {
        log.warn('fetchPriceTable: requisitos não atendidos', {
          authenticated,
          hasToken: Boolean(token),
          hasTvId: Boolean(tvId),
        });
        return;
      }
      let turn = 0;
      const isStillWanted = () => {
        const now = get();
        // A screen keeps its id when it changes hands.
        const isSameOwner = now.authenticated && now.tvId === tvId && now.userId === userId;
        return isSameOwner && turn > newestShown;
      };
      /** False when the server is to be asked again. */
      const ask = async (attempt: number) => {
        if (turn > 0 && !isStillWanted()) return true;
        turn = ++begunRequests;
        try {
          const table = await httpService.getPriceTable(tvId);
          if (isStillWanted()) await take(table, turn);
          return true;
        } catch (error) {
          log.warn(`Price table fetch attempt ${attempt}/${retries} failed`, { error: errorText(error) });
          return !isStillWanted();
        }
      };
      if (!isQuiet) set({ isRefreshingPriceTable: true });
      const isOver = await keepTrying(ask, { ...RETRY.soon, mostAttempts: retries });
      if (!isQuiet) set({ isRefreshingPriceTable: false });
      if (isOver) return;
      log.error('All retry attempts failed for price table fetch');
      // Whoever asks meanwhile goes on in its place.
      const isNeedless = () => turn < begunRequests || !isPriceTableMode(get().configMode);
      void keepTrying((later) => isNeedless() || ask(retries + later), { ...RETRY.later, isLater: true });
    },

    async switchToConfigMode(configMode) {
      if (get().configMode === configMode && hydrations === 0) {
        log.debug('Config mode already set - skipping', { configMode });
        return;
      }
      set({ configMode });
      // The disk may be busy, and nobody waits for it.
      void guarded(log.warn, 'Failed to persist config mode', () =>
        persistenceService.saveConfigMode(configMode, get().tvId),
      );
      if (!isPriceTableMode(configMode)) return;
      const { authenticated, tvId, fetchPriceTable } = get();
      if (authenticated && tvId) void fetchPriceTable();
      const stored = await persistenceService.loadPriceTableData();
      if (stored) showStored(store, stored);
    },

    async hydratePriceTableFromCache() {
      hydrations += 1;
      const stored = await persistenceService.loadPriceTableData();
      hydrations -= 1;
      // While the storage answered, the screen may have been removed.
      if (!get().authenticated) return;
      if (!stored) {
        log.debug('No cached price table data');
        return;
      }
      set({ configMode: stored.configMode });
      showStored(store, stored);
      const { priceTableCacheExpired, connected, fetchPriceTable } = get();
      if (priceTableCacheExpired && connected) void fetchPriceTable();
    },
  };
}

function persist(store: TVStoreApi): Promise<void> {
  const { configMode, priceTable, priceTableCache } = store.getState();
  return persistenceService.savePriceTableData(configMode, priceTable, priceTableCache?.version ?? null);
}

/** However old it is: better than no prices. What the screen holds already is at least as new. */
function showStored({ getState, setState }: TVStoreApi, { priceTable, metadata }: PriceTableData): void {
  // While the storage answered, the screen may have been removed.
  if (getState().priceTable || !getState().authenticated) return;
  if (!isStoredPriceTable(priceTable)) {
    log.warn('No usable cache - waiting for fetch');
    return;
  }
  const priceTableCacheAge = metadata ? Date.now() - metadata.cachedAt : Infinity;
  const priceTableCacheExpired = priceTableCacheAge > CACHE_TTL_MS;
  if (priceTableCacheExpired) log.warn('Using expired cache (offline mode)', { ageMs: priceTableCacheAge });
  setState({
    priceTable,
    priceTableCache: {
      tvId: getState().tvId || priceTable.tvId,
      data: priceTable,
      timestamp: metadata?.cachedAt ?? Date.now(),
      version: metadata?.version ?? 'unknown',
    },
    priceTableCacheExpired,
    priceTableCacheAge,
  });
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
