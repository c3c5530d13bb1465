/*
 * Turns what the socket service and the HTTP client report into store changes, and answers the
 * service's questions from the store. An opening starts the open sequence, while a close or an
 * error marks the store disconnected. A definitive removal can be reported over either channel and
 * leads to a factory reset; a login that can't be renewed falls back to a pairing code. The
 * callbacks of one registration share a count of openings and the time of the last token refresh.
 */
import { errorText } from '../../../../lib/errorText';
import { guardedSync } from '../../../../lib/guarded';
import { isWithin } from '../../../../lib/isWithin';
import { tokenLifecycle } from '../../../../services/auth/tokenLifecycle';
import type { BackendDeviceInfo } from '../../../../services/device/deviceInfo';
import { httpService } from '../../../../services/http/httpService';
import { tvIdentityManager } from '../../../../services/identity/tvIdentityManager';
import { getLogger } from '../../../../services/logging/getLogger';
import { batchQueueService } from '../../../../services/queue/batchQueueService';
import { downloadEventQueueService } from '../../../../services/queue/downloadEventQueueService';
import { healthConnectivityTracker } from '../../../../services/telemetry/healthConnectivityTracker';
import type {
  IncomingMessage,
  SocketAuthInfo,
  TVOperationalSnapshot,
} from '../../../../services/websocket/socketTypes';
import type { WebSocketService } from '../../../../services/websocket/WebSocketService';
import { ensureLayer2PollingActive } from '../../pairingPollingService';
import { countsAsAuthenticated } from '../../selectors';
import type { GetTVStore, SetTVStore, TVStoreState } from '../../state';
import { stopTimers } from '../../stopTimers';
import { performFactoryReset } from '../../tvResetService';
import { buildPairingCodeMetadata } from '../pairing/pairingCodeMetadata';
import { requestPairingCode } from '../pairing/requestPairingCode';
import { runOpenSequence } from './openSequence';
import { handleReconnectionSuccess } from './reconnection';

const log = getLogger('tv-store');

/** Every incoming frame asks for the token: a server that can't renew it would be asked as often. */
const REFRESH_SPACING_MS = 30_000;

/** What the server calls the store's states. */
const OPERATIONAL_STATES: Partial<Record<TVStoreState['tvState'], string>> = {
  playing: 'PLAYING',
  paired: 'IDLE',
  connecting: 'CONNECTING',
  waiting_pairing: 'PAIRING',
  error: 'ERROR',
};

interface Registration {
  wsService: WebSocketService;
  deviceInfo: BackendDeviceInfo;
  /**
   * Called here when a code arrives by message, and also handed on to the open sequence and the
   * reconnection handler.
   */
  startPairingMetadataTicker: () => void;
}

/** Ties the store to the socket service of one initialisation, and to the HTTP client. */
export function registerWebSocketCallbacks(
  { set, get }: { set: SetTVStore; get: GetTVStore },
  { wsService, deviceInfo, startPairingMetadataTicker }: Registration,
): void {
  /** How often the socket has opened, so that an open sequence knows when its connection is over. */
  let opened = 0;
  // Zero lets the first refresh through at once.
  let lastRefreshAt = 0;
  const connection = { set, get, wsService, startPairingMetadataTicker };
  /** The socket of a service that was let go may report its end when the next service is connected already. */
  const isReplaced = () => (get()._webSocketService ?? wsService) !== wsService;

  wsService.onConnectionOpen(() => {
    opened += 1;
    // Keeps this opening's own count. When the socket opens again, `opened` becomes 2, and a
    // sequence that still holds 1 finds itself out of date at its next check and stops.
    const number = opened;
    const isCurrent = () => number === opened && wsService.isConnectedWs();
    return runOpenSequence({ ...connection, isCurrent });
  });

  wsService.onConnectionClose(() => {
    // While the store holds no service yet, this one counts as the current one and its close is
    // handled.
    if (isReplaced()) return;
    log.info('WebSocket desconectado');
    healthConnectivityTracker.setServerConnected(false);
    endConnection();
    // Both queues hold their events until the next open.
    downloadEventQueueService.clearCallbacks();
    batchQueueService.clearCallbacks();
  });

  wsService.onDefinitiveUnpairCallback((reason) => runDefinitiveUnpair(reason, 'websocket.close_4001'));
  httpService.setOnTvGone((reason) => runDefinitiveUnpair(reason, 'rest.http_410'));

  wsService.onConnectionError((error) => {
    if (isReplaced()) return;
    log.error('Erro de conexão WebSocket', { error });
    // The text goes in together with the disconnected flags. A plain close passes none, so an
    // error that came just before it stays in the store.
    endConnection({ error: 'Erro de conexão WebSocket' });
  });

  wsService.onMessageReceived((message: IncomingMessage) => {
    // Applied first, because the check below must see the state that the message leaves behind.
    get()._handleWebSocketMessage(message);
    const { _pairingMetadataInterval, authenticated } = get();
    // The end of a connection stops the ticker, so a code pushed later may find none running. A
    // second one is never started beside it, and a paired screen needs none.
    if (message.type === 'pairing_code_updated' && !_pairingMetadataInterval && !authenticated) {
      startPairingMetadataTicker();
    }
  });

  wsService.onAuthenticationCheckRequired(() => {
    const state = get();
    const counts = countsAsAuthenticated(state);
    const { authenticated, token, userId, tvState } = state;
    // The log tells whether there is a token and a user id, not what they are.
    const parts = { authenticated, hasToken: Boolean(token), hasUserId: Boolean(userId), tvState };
    log.debug('Verificação de autenticação', { counts, ...parts });
    return counts;
  });

  wsService.onAuthInfoRequested((): SocketAuthInfo => {
    const { tvId, token, expiresAt } = get();
    // A missing expiry asks for no refresh. Neither does an unreadable one: `Date.parse` gives
    // NaN, and the comparison is then false.
    if (token && expiresAt && Date.parse(expiresAt) < Date.now()) refreshInBackground();
    return { tvId, token, deviceInfo };
  });

  wsService.onTVStateRequested((): TVOperationalSnapshot => {
    const { tvState, medias, currentMediaIndex } = get();
    // A state without an entry in the table goes out under its own name, an empty one as
    // 'UNKNOWN'. With an empty playlist the media id is null.
    return {
      operationalState: OPERATIONAL_STATES[tvState] ?? (tvState || 'UNKNOWN'),
      currentMediaId: medias[currentMediaIndex]?.id || null,
      isPlaying: tvState === 'playing',
    };
  });

  wsService.onReconnectionSuccess(() => handleReconnectionSuccess(connection));

  wsService.onAuthenticationExhaustedCallback(fallBackToPairing);

  wsService.onCodeRegeneratedCallback((code) => {
    log.info('Código de pareamento regenerado pelo timer - sincronizando store', { code });
    // Both change in one `set`, so nobody sees the new code with the countdown of the old one.
    set({ pairingCode: code, pairingCodeMetadata: buildPairingCodeMetadata(code) });
    ensureLayer2PollingActive(get().tvId, set, get, 'refresh_timer.regenerated');
  });

  /** Whoever asked gets the old token all the same; the refreshed one reaches the store by itself. */
  function refreshInBackground(): void {
    const now = Date.now();
    if (isWithin(REFRESH_SPACING_MS, now - lastRefreshAt)) return;
    // Noted before the attempt, not after a success, so that failed refreshes are spaced out too.
    // With requests at 0, 10 and 31 seconds, the ones at 0 and 31 start a refresh.
    lastRefreshAt = now;
    void tokenLifecycle.ensureValidToken();
  }

  // Shared by close and error. `extra` is spread last, so its fields win over the ones set here.
  function endConnection(extra: Partial<TVStoreState> = {}): void {
    stopTimers(set, get, '_pairingMetadataInterval', '_streamingModeTimeout');
    set({
      connected: false,
      connecting: false,
      _isConnecting: false,
      streamingMode: 'idle',
      // A countdown that stands still would promise a code that the server has long dropped.
      pairingCodeMetadata: null,
      ...extra,
    });
    // The store already says disconnected by now, whatever becomes of the queue's mode.
    guardedSync(log.debug, 'Falha ao voltar a fila de eventos ao modo idle', () =>
      batchQueueService.setStreamingMode('idle'),
    );
  }

  /** The server has removed this screen for good. */
  function runDefinitiveUnpair(reason: string, source: 'websocket.close_4001' | 'rest.http_410'): void {
    log.warn('Despareamento definitivo — iniciando factory reset', { reason, source });
    // The same removal can be reported by the socket and by an HTTP answer. Nothing is awaited
    // between this check and the `set` below, so the second report finds the flag and returns.
    if (get().removalInProgress) {
      log.info('Factory reset já em progresso — ignorando gatilho duplicado', { source });
      return;
    }
    set({
      removalInProgress: true,
      connected: false,
      connecting: false,
      _isConnecting: false,
      streamingMode: 'idle',
    });
    // Not awaited: the callback returns while the reset is still running, so its failure has to be
    // caught here.
    performFactoryReset(set, get, { reason: 'server_close_4001' }).catch(async (error: unknown) => {
      log.error('Falha no factory reset — limpando tvId direto', { source, error: errorText(error) });
      // The last resort after a failed reset. A rejection here becomes false, so none is left
      // unhandled.
      await tvIdentityManager.forceWipe('initializationActions.definitive_unpair_4001').catch(() => false);
    });
  }

  /** Credentials stay stored: it was the network that gave out, not they. */
  async function fallBackToPairing(reason: string): Promise<void> {
    log.warn('Reautenticação esgotada após 15 tentativas - iniciando fallback para pareamento', { reason });
    // Dropped from the HTTP client as well as from the store, or later requests would still carry
    // the old token.
    httpService.setAuthToken(null);
    set({
      authenticated: false,
      token: null,
      userId: null,
      tvState: 'connecting',
      error: 'Falha na reautenticação - necessário novo pareamento',
    });
    log.warn('Reauth esgotado por timeout de rede — preservando credenciais no storage');
    // Without a socket no code is requested here. The next opening runs the open sequence, which
    // may load the stored credentials again or ask for a code.
    if (!wsService.isConnected()) return;
    try {
      const pairingCode = await requestPairingCode(get);
      // Without a code the screen stays at 'connecting', and no polling is started from here.
      if (!pairingCode) return;
      set({ pairingCode, tvState: 'waiting_pairing' });
      ensureLayer2PollingActive(get().tvId, set, get, 'reauth_exhausted.new_code');
    } catch (error) {
      log.error('Erro ao gerar código no fallback de reauth', { error: errorText(error) });
    }
  }
}
