import { guardedSync } from '../../../lib/guarded';
import { uptimeMs } from '../../../lib/Stopwatch';
import { getLogger } from '../../../services/logging/getLogger';
import type { ConnectionActions, TVStoreApi } from '../state';

const log = getLogger('tv-store');

const DEFAULT_COOLDOWN_MS = 4000;
const RECONNECT_AFTER_DISCONNECT_MS = { immediate: 250, usual: 1000 };

/** Opening and closing the socket, and the one way for everybody else to ask for a new connection. */
export function createConnectionActions(store: TVStoreApi): ConnectionActions {
  return {
    connect() {
      const { _webSocketService: service } = store.getState();
      if (!service) {
        log.error('WebSocket service não inicializado');
        return;
      }
      service.connect();
    },

    disconnect() {
      store.getState()._webSocketService?.disconnect();
      guardedSync(log.debug, 'Falha ao parar sincronização de mídias', () =>
        store.getState().stopMediaSyncScheduler(),
      );
    },

    requestReconnect(reason = 'unspecified', options = {}) {
      const { cooldownMs = DEFAULT_COOLDOWN_MS, immediate = false, forceDisconnect = false } = options;
      const { _webSocketService: service, isShuttingDown, removalInProgress, ...state } = store.getState();
      // Whoever has closed the connection for that opens it again.
      if (!service || isShuttingDown || removalInProgress) {
        log.warn('requestReconnect ignorado', { reason, isShuttingDown, removalInProgress });
        return;
      }
      const now = uptimeMs();
      const elapsedMs = now - state._lastReconnectRequestAt;
      if (elapsedMs < cooldownMs && state._lastReconnectReason === reason) {
        log.debug('requestReconnect deduplicado por cooldown', { reason, elapsedMs, cooldownMs });
        return;
      }
      store.setState({ _lastReconnectRequestAt: now, _lastReconnectReason: reason });
      if (!forceDisconnect) {
        if (service.hasLiveSocket()) {
          const known = state.connected
            ? 'já conectado'
            : 'socket vivo (OPEN/CONNECTING) — store.connected ainda estabilizando';
          log.debug(`requestReconnect ignorado: ${known}`, { reason });
          return;
        }
        log.info('requestReconnect executando connect', { reason, immediate });
        service.connect();
        return;
      }
      log.info('requestReconnect com forceDisconnect', { reason, immediate });
      service.disconnect();
      setTimeout(
        () => store.getState()._webSocketService?.connect(),
        immediate ? RECONNECT_AFTER_DISCONNECT_MS.immediate : RECONNECT_AFTER_DISCONNECT_MS.usual,
      );
    },

    forceReconnection() {
      log.info('Forçando reconexão');
      store.getState().requestReconnect('force_reconnection', { forceDisconnect: true, cooldownMs: 500 });
    },

    immediateReconnect() {
      log.info('Reconexão imediata solicitada (rede restaurada)');
      store.getState().requestReconnect('network_restored', { immediate: true, cooldownMs: 1000 });
    },
  };
}
