import { guarded } from '../../../lib/guarded';
import { getLogger } from '../../../services/logging/getLogger';
import { persistenceService } from '../../../services/persistenceService';
import { beginSession, holdsLogin } from './session';
import type { TVStoreApi, TVStoreState } from '../state';

const log = getLogger('tv-store');

/** Brings back the login of an earlier run. True when the screen holds one afterwards. */
export async function loadStoredLogin(store: TVStoreApi): Promise<boolean> {
  if (holdsLogin(store.getState())) return true;
  const record = await persistenceService.getAuthData();
  if (!record?.token || !record.userId) {
    log.debug('Nenhum dado de autenticação válido encontrado');
    return false;
  }
  const configMode = await storedConfigMode();
  // While the storage answered, the screen may have been paired anew, or removed.
  if (holdsLogin(store.getState())) return true;
  if (store.getState().removalInProgress) return false;

  store.setState({ configMode });
  beginSession(store, { ...record, tvId: record.tvId || store.getState().tvId }, { isStored: true });
  log.info('Auth persistido carregado com sucesso', { tvId: store.getState().tvId, mode: configMode });
  await guarded(log.warn, 'Falha ao restaurar screen lock no boot', () =>
    store.getState().restorePersistedScreenLock(),
  );
  if (configMode === 'price_table') {
    await guarded(log.warn, 'Falha ao hidratar price table no boot (não bloqueante)', () =>
      store.getState().hydratePriceTableFromCache(),
    );
  }
  return true;
}

async function storedConfigMode(): Promise<TVStoreState['configMode']> {
  const stored = await guarded(log.warn, 'Erro ao carregar config_mode (não crítico)', () =>
    persistenceService.loadPriceTableData(),
  );
  return stored?.configMode ?? 'playlist';
}
