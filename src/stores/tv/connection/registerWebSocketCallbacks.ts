import { errorText } from '../../../lib/errorText';
import { uptimeMs } from '../../../lib/Stopwatch';
import { httpService } from '../../../services/http/httpService';
import { getLogger } from '../../../services/logging/getLogger';
import { healthConnectivityTracker } from '../../../services/telemetry/healthConnectivityTracker';
import { type Connection, isOpen } from '../../../services/websocket/connection';
import type { WebSocketService } from '../../../services/websocket/WebSocketService';
import { mirrorPairingCode } from '../pairing/pairingCode';
import { copyMark } from '../login/copyMark';
import { holdsLogin } from '../login/session';
import type { TVStoreApi } from '../state';
import { performFactoryReset } from '../tvResetService';
import { runOpenSequence } from './openSequence';
import { stopStreaming } from './streaming';
import { createUnauthorizedHandler } from '../login/unauthorizedHandler';

const log = getLogger('tv-store');

const REFRESH_AFTER_MS = 3_000;

/** Ties the store to the socket service of one initialisation, and to what the HTTP client hears of the login. */
export function registerWebSocketCallbacks(store: TVStoreApi, service: WebSocketService): void {
  /** How often the socket has opened, so that an open sequence knows when its connection is over. */
  let opened = 0;
  const isReplaced = () => store.getState()._webSocketService !== service;

  service.onConnectionChanged((connection) => {
    if (!isReplaced()) mirror(store, connection);
  });

  service.onConnectionOpen(() => {
    opened += 1;
    const number = opened;
    const isCurrent = () => number === opened && service.isConnectedWs() && !isReplaced();
    healthConnectivityTracker.setServerConnected(true);
    store.setState({ _connectedAt: uptimeMs() });
    return runOpenSequence({ store, service, isCurrent });
  });

  service.onConnectionClose(() => {
    if (isReplaced()) return;
    healthConnectivityTracker.setServerConnected(false);
    stopStreaming(store);
  });

  service.onConnectionError((error) => {
    if (isReplaced()) return;
    log.error('Erro de conexão WebSocket', { error: errorText(error) });
    store.setState({ error: 'Erro de conexão WebSocket' });
  });

  service.onMessageReceived((message) => store.getState()._handleWebSocketMessage(message));
  service.onReconnectionSuccess(() => refreshSoon(store));
  service.pairing.onChange((shown) => {
    if (!isReplaced()) mirrorPairingCode(store, shown);
  });

  // The server has removed this screen for good, and says so on whichever way it is asked.
  const runDefinitiveUnpair = (reason: string, source: string) => {
    log.warn('Despareamento definitivo — iniciando factory reset', { reason, source });
    if (reason.trim() === 'tv_id_cloned_device') void copyMark.set(true);
    void performFactoryReset(store, { reason: 'server_close_4001' });
  };
  service.onDefinitiveUnpairCallback((reason) => runDefinitiveUnpair(reason, 'websocket.close_4001'));
  httpService.setOnTvGone((reason) => runDefinitiveUnpair(reason, 'rest.http_410'));
  httpService.setOnUnauthorized(createUnauthorizedHandler(store));
}

/** The one place where the store learns how the connection stands. */
function mirror(store: TVStoreApi, connection: Connection): void {
  store.setState({
    connected: isOpen(connection),
    connecting: connection.phase === 'connecting',
    reconnectAttempts: connection.attempts,
    // The next connection begins with a stranger, from its first moment on.
    ...(!isOpen(connection) && { _isIntroduced: false }),
  });
}

function refreshSoon(store: TVStoreApi): void {
  if (!holdsLogin(store.getState())) return;
  setTimeout(() => {
    const { isShuttingDown, refreshMediasNow } = store.getState();
    if (isShuttingDown || !holdsLogin(store.getState())) return;
    refreshMediasNow('ws_reconnect_init_action').catch((error: unknown) =>
      log.warn('Falha no refresh de playlist pós-reconexão', { error: errorText(error) }),
    );
  }, REFRESH_AFTER_MS);
}
