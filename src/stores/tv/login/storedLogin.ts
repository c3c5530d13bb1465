import { inTime } from '../../../lib/inTime';
import { getLogger } from '../../../services/logging/getLogger';
import { persistenceService } from '../../../services/persistenceService';
import { beginSession, holdsLogin } from './session';
import type { TVStoreApi } from '../state';

const log = getLogger('tv-store');

const DISK_PATIENCE_MS = 5_000;

/** Brings back the login of an earlier run. True when the screen holds one afterwards. */
export async function hydratePersistedAuth(store: TVStoreApi): Promise<boolean> {
  if (holdsLogin(store.getState())) return true;
  const record = await persistenceService.getAuthData();
  if (!record?.token || !record.userId) {
    log.debug('Nenhum dado de autenticação válido encontrado');
    return false;
  }
  const stored = await persistenceService.loadPriceTableDataNow();
  const configMode = stored?.configMode ?? 'playlist';
  if (stored) log.info('Config mode restaurado do storage (PRE-INIT)', { configMode });
  // While the storage answered, the screen may have been paired anew, or removed.
  if (holdsLogin(store.getState())) return true;
  if (store.getState().removalInProgress) return false;

  store.setState({ configMode });
  beginSession(store, { ...record, tvId: record.tvId || store.getState().tvId }, { isStored: true });
  log.info('Auth persistido carregado com sucesso', { tvId: store.getState().tvId, mode: configMode });
  const { restorePersistedScreenLock, hydratePriceTableFromCache } = store.getState();
  const restored = [restorePersistedScreenLock()];
  if (stored === undefined || configMode === 'price_table') restored.push(hydratePriceTableFromCache());
  // What a busy disk tells later still counts.
  if (stored !== undefined) await inTime(Promise.all(restored), DISK_PATIENCE_MS, undefined);
  return true;
}
