/*
 * Opens, closes and renews the WebSocket connection, using flags in the store to decide whether a
 * call goes through. connect() marks its attempt in the store before the service starts.
 * requestReconnect() filters requests by reason, time and socket state, then calls the service
 * directly; forceReconnection() and immediateReconnect() are presets of it. The service comes from
 * initialize() and is read from the store whenever it is needed.
 */
import { guardedSync } from '../../../lib/guarded';
import { isWithin } from '../../../lib/isWithin';
import { getLogger } from '../../../services/logging/getLogger';
import type { ConnectionActions, GetTVStore, SetTVStore } from '../state';
import { stopTimers } from '../stopTimers';

const log = getLogger('tv-store');

const MIN_CONNECT_SPACING_MS = 500;
const SERVICE_GRACE_MS = 100;
const DEFAULT_COOLDOWN_MS = 4000;
const RECONNECT_AFTER_DISCONNECT_MS = { immediate: 250, usual: 1000 };

/** Opening and closing the socket, and the one way for everybody else to ask for a new connection. */
export function createConnectionActions(set: SetTVStore, get: GetTVStore): ConnectionActions {
  return {
    connect() {
      const now = Date.now();
      const { _isConnecting, connected, _lastConnectAttempt, _webSocketService } = get();
      const sinceLast = now - _lastConnectAttempt;
      if (_isConnecting) {
        log.warn('Conexão já em progresso - ignorando chamada duplicada', { sinceLastMs: sinceLast });
        return;
      }
      if (connected) {
        log.warn('WebSocket já conectado - ignorando chamada');
        return;
      }
      if (isWithin(MIN_CONNECT_SPACING_MS, sinceLast)) {
        log.warn('Connect throttled - aguardar intervalo mínimo', {
          elapsedMs: sinceLast,
          minimumMs: MIN_CONNECT_SPACING_MS,
        });
        return;
      }
      log.debug('Iniciando conexão WebSocket');
      if (!_webSocketService) {
        connectWhenServiceComes();
        return;
      }
      // Must come before the service's connect(): a second call then sees _isConnecting and stops
      // above, even if this attempt has not got anywhere yet.
      set({
        _isConnecting: true,
        _lastConnectAttempt: now,
        connecting: true,
        error: null,
        tvState: 'connecting',
      });
      _webSocketService.connect();
    },

    disconnect() {
      log.debug('Desconectando WebSocket');
      // The service and the login stay in the store, so a later connect() has something to work
      // with; reset() is what drops both.
      get()._webSocketService?.disconnect();
      guardedSync(log.debug, 'Falha ao parar sincronização de mídias', () => get().stopMediaSyncScheduler());
      stopTimers(set, get, '_pairingMetadataInterval');
      set({
        connected: false,
        connecting: false,
        tvState: 'initializing',
        reconnectAttempts: 0,
        pairingCodeMetadata: null,
      });
    },

    requestReconnect(reason = 'unspecified', options = {}) {
      const now = Date.now();
      const { cooldownMs = DEFAULT_COOLDOWN_MS, immediate = false, forceDisconnect = false } = options;
      const state = get();
      const service = state._webSocketService;
      const record = { _lastReconnectRequestAt: now, _lastReconnectReason: reason };

      if (!service) {
        log.warn('requestReconnect ignorado: service indisponível', { reason });
        return;
      }
      // Only a repeat of the same reason is held back. With the default of 4000, a repeat after
      // 3000 ms is dropped without renewing the time, so one after 4500 ms gets through. Another
      // reason passes this check at once.
      const elapsedMs = now - state._lastReconnectRequestAt;
      if (isWithin(cooldownMs, elapsedMs) && state._lastReconnectReason === reason) {
        log.debug('requestReconnect deduplicado por cooldown', { reason, elapsedMs, cooldownMs });
        return;
      }
      // A forced request skips these three checks, since it replaces even a socket that looks
      // alive. The first two record the request and so start its cooldown; the third doesn't, so
      // the same reason may ask again straight away.
      if (!forceDisconnect) {
        if (state.connected) {
          log.debug('requestReconnect ignorado: já conectado', { reason });
          set(record);
          return;
        }
        if (service.hasLiveSocket()) {
          log.debug(
            'requestReconnect ignorado: socket vivo (OPEN/CONNECTING) — store.connected ainda estabilizando',
            { reason },
          );
          set(record);
          return;
        }
        if (state._isConnecting && !immediate) {
          log.debug('requestReconnect ignorado: conexão já em progresso', { reason });
          return;
        }
      }

      set({ ...record, reconnectAttempts: state.reconnectAttempts + 1 });
      // A pending backoff would otherwise start a connection of its own next to this one.
      if (service.cancelReconnectSchedule()) {
        log.info('requestReconnect cancelou backoff pendente antes da nova tentativa', { reason });
      }
      if (!forceDisconnect) {
        log.info('requestReconnect executando connect', { reason, immediate });
        service.connect();
        return;
      }
      log.info('requestReconnect com forceDisconnect', { reason, immediate });
      service.disconnect();
      // On a dead network the old socket reports its end when the next one is there, and is not heard any more.
      set({ connected: false });
      // The service is looked up when the timer fires, so one that initialize() has put in
      // meanwhile is used, and none after a reset().
      setTimeout(
        () => get()._webSocketService?.connect(),
        immediate ? RECONNECT_AFTER_DISCONNECT_MS.immediate : RECONNECT_AFTER_DISCONNECT_MS.usual,
      );
    },

    forceReconnection() {
      log.info('Forçando reconexão');
      // Two calls 300 ms apart make one reconnection, two calls 700 ms apart make two. Without
      // immediate, the new socket waits 1000 ms.
      get().requestReconnect('force_reconnection', { forceDisconnect: true, cooldownMs: 500 });
    },

    immediateReconnect() {
      log.info('Reconexão imediata solicitada (rede restaurada)');
      // Leaves a connected or live socket alone; immediate only lets the request pass while
      // _isConnecting is set.
      get().requestReconnect('network_restored', { immediate: true, cooldownMs: 1000 });
    },
  };

  /** The start-up may ask for the connection while the service is still being made. */
  function connectWhenServiceComes() {
    log.error('WebSocket service não inicializado');
    setTimeout(() => {
      const service = get()._webSocketService;
      if (service) {
        log.info('WebSocket service disponível após pequeno atraso — conectando');
        service.connect();
      } else {
        log.error('WebSocket service segue indisponível após atraso');
      }
    }, SERVICE_GRACE_MS);
  }
}
