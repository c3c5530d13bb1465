import { guarded } from '../../../lib/guarded';
import { device } from '../../../platform';
import { isPastWithSkew } from '../../../services/auth/tokenLifecycle';
import { tvIdentityManager } from '../../../services/identity/tvIdentityManager';
import { getLogger } from '../../../services/logging/getLogger';
import { startReports } from '../../../services/reports';
import type { WebSocketService } from '../../../services/websocket/WebSocketService';
import { requestAndShowCode } from '../pairing/pairingCode';
import { beginSession, holdsLogin, storeLogin, workingState } from '../session';
import type { TVStoreApi } from '../state';
import { renewLogin } from './renewLogin';
import { flushReports, reportDownloads } from './reports';

const log = getLogger('tv-store');

const POST_OTA_RELOAD_KEY = '@quenvaris:post_ota_reload';

export interface OpenConnection {
  store: TVStoreApi;
  service: WebSocketService;
  /** False once this socket has closed, or another one has opened. */
  isCurrent: () => boolean;
}

/**
 * What a screen does when its socket has opened: it introduces itself, or shows a pairing code; only then come the
 * reports, since the server drops those of a stranger; and the playlist. It ends early when the socket closes meanwhile.
 */
export async function runOpenSequence(connection: OpenConnection): Promise<void> {
  for (const step of [takePostUpdateFlag, bringLogin, introduceScreen, startReports]) {
    await step(connection);
    if (!connection.isCurrent()) return;
  }
  const { store } = connection;
  flushReports('boot.pending_session_events');
  reportDownloads(store);
  store.getState().startMediaSyncScheduler();
}

/** A screen that has just been updated tries harder to get its first playlist. */
async function takePostUpdateFlag({ store }: OpenConnection): Promise<void> {
  await guarded(log.warn, 'Erro ao verificar flag OTA (não crítico)', async () => {
    if ((await device.storage.get(POST_OTA_RELOAD_KEY)) !== 'true') return;
    log.info('Reload pós-OTA detectado na conexão');
    store.setState({ _isRecentOTAReload: true });
    await device.storage.remove(POST_OTA_RELOAD_KEY);
  });
}

async function bringLogin(connection: OpenConnection): Promise<void> {
  const { store } = connection;
  if (!holdsLogin(store.getState()) && !(await store.getState().loadPersistedAuthData())) {
    await recoverByDevice(connection);
    return;
  }
  const { expiresAt } = store.getState();
  if (expiresAt && isPastWithSkew(expiresAt)) {
    await renewLogin(store, { source: 'connection.open', isRefused: false });
  }
}

/** A screen that has lost its storage, or was off when it was paired: the server may know the device. */
async function recoverByDevice({ store, isCurrent }: OpenConnection): Promise<void> {
  const { removalInProgress, _hasAskedForDevice } = store.getState();
  if (removalInProgress || _hasAskedForDevice) return;
  const pairing = await tvIdentityManager.tryRecoverFromServer();
  // Without a connection there was nobody to answer.
  if (isCurrent()) store.setState({ _hasAskedForDevice: true });
  if (!pairing || store.getState().removalInProgress) return;
  log.info('Pareamento recuperado via fingerprint do dispositivo', {
    tvId: pairing.tvId,
    recoveryCount: pairing.recoveryCount,
  });
  beginSession(store, pairing);
  await storeLogin(pairing);
}

async function introduceScreen({ store, service }: OpenConnection): Promise<void> {
  if (!holdsLogin(store.getState())) {
    // Nothing waits for the code: the server may take its time.
    void requestAndShowCode(store, 'open');
    return;
  }
  // Whatever was wrong, or at rest for a restart that didn't come.
  store.setState({ error: null, tvState: workingState(store.getState()) });
  await service.sendAuthenticateFrame('open');
}
