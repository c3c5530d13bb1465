import { guarded } from '../../../lib/guarded';
import { device } from '../../../platform';
import { getLogger } from '../../../services/logging/getLogger';
import { POST_RELOAD_KEY } from '../../../services/restart/reloadMarks';
import { mediaCacheService } from '../../../services/mediaCacheService';
import { serverClock } from '../../../services/serverClock';
import type { WebSocketService } from '../../../services/websocket/WebSocketService';
import { useOrientationStore } from '../../orientationStore';
import { requestAndShowCode } from '../pairing/pairingCode';
import { holdsLogin } from '../login/session';
import type { TVStoreApi } from '../state';
import { recoverByDevice } from '../login/recoverByDevice';
import { renewWhenExpired } from '../login/renewLogin';
import { stopStreaming } from './streaming';
import { startWorkers } from '../workers/workers';
import { flushReports, reportDownloads } from '../reports';

const log = getLogger('tv-store');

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
  const { store } = connection;
  // Whoever watched on the last connection says so again on this one.
  stopStreaming(store);
  for (const step of [
    takePostUpdateFlag,
    bringLogin,
    introduceScreen,
    ({ store }: OpenConnection) => startWorkers(store),
  ]) {
    await step(connection);
    if (!connection.isCurrent()) return;
  }
  useOrientationStore.getState().sendOrientationStatus(true);
  flushReports('boot.pending_session_events');
  reportDownloads(store);
  mediaCacheService.clearPermanentFailures();
  void serverClock.fetchServerTime();
  store.getState().startMediaSyncScheduler();
}

/** A screen that has just been updated tries harder to get its first playlist. */
async function takePostUpdateFlag({ store }: OpenConnection): Promise<void> {
  await guarded(log.warn, 'Erro ao verificar flag OTA (não crítico)', async () => {
    if ((await device.storage.get(POST_RELOAD_KEY)) !== 'true') return;
    log.info('Reload pós-OTA detectado na conexão');
    store.setState({ _isRecentOTAReload: true });
    await device.storage.remove(POST_RELOAD_KEY);
  });
}

async function bringLogin({ store }: OpenConnection): Promise<void> {
  if (!holdsLogin(store.getState()) && !(await store.getState().loadPersistedAuthData())) {
    await recoverByDevice(store);
    return;
  }
  await renewWhenExpired(store, 'initializationActions.expired_on_reconnection');
}

async function introduceScreen({ store, service, isCurrent }: OpenConnection): Promise<void> {
  if (holdsLogin(store.getState())) {
    store.setState({ error: null });
    await service.reauth.sendAuthenticateFrame('open');
  } else {
    // Nothing waits for the code: the server may take its time.
    void requestAndShowCode(store, 'open');
  }
  if (!isCurrent()) return;
  store.setState({ _isIntroduced: true });
  // A connection that was stable before that could not send it.
  service.deviceSync.syncIfNeeded('introduced');
}
