import { getLogger } from '../../../services/logging/getLogger';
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
import { flushAuthedQueues, reportDownloads } from '../reports';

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
  const { store, service } = connection;
  // Whoever watched on the last connection says so again on this one.
  stopStreaming(store);
  for (const step of [bringLogin, introduceScreen, ({ store }: OpenConnection) => startWorkers(store)]) {
    await step(connection);
    if (!connection.isCurrent()) return;
  }
  useOrientationStore.getState().sendOrientationStatus(true);
  // The server takes a screen that was away for switched off until it hears what the screen does. While no dashboard watches,
  // this takes the place of the notice with which the last run ended.
  if (holdsLogin(store.getState())) service.sendStatusNotification('ONLINE', 'reconnection_authenticated');
  flushAuthedQueues('boot.pending_session_events');
  reportDownloads(store);
  mediaCacheService.clearPermanentFailures();
  void serverClock.fetchServerTime();
  store.getState().startMediaSyncScheduler();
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
    log.info('Autenticando conexão com token persistido (AUTHENTICATE)');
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
