/*
 * Starting a screen goes in a fixed order: old services are let go, new ones go into the store,
 * then the stored playlist and the `tvId` are fetched side by side. Everything shared lives in the
 * store, so the helpers take only the store and leave their results there. `initialize` opens no
 * connection: its caller calls `connect` afterwards. `reset` uses the same teardown but builds
 * nothing, so `initialize` has to follow before the screen can work again.
 */
import { API_CONFIG } from '../../../constants/apiConfig';
import { errorText } from '../../../lib/errorText';
import { guarded, guardedSync } from '../../../lib/guarded';
import { SingleFlight } from '../../../lib/SingleFlight';
import { tvIdentityManager } from '../../../services/identity/tvIdentityManager';
import { getLogger } from '../../../services/logging/getLogger';
import { MediaService } from '../../../services/playlist/MediaService';
import { batchQueueService } from '../../../services/queue/batchQueueService';
import { AuthenticationService } from '../../../services/websocket/AuthenticationService';
import { WebSocketService } from '../../../services/websocket/WebSocketService';
import { getAppMode, shouldConnectToBackend } from '../../localModeStore';
import { createMediaController } from '../playlist/mediaControllerCallbacks';
import { registerWebSocketCallbacks } from '../connection/registerWebSocketCallbacks';
import { stopStreaming } from '../connection/streaming';
import { endSession, holdsLogin } from '../login/session';
import type { InitializationActions, TVStoreApi } from '../state';
import { stopTimers } from '../stopTimers';
import { createPrepareForReload } from './prepareForReload';
import { hydratePersistedAuth } from '../login/storedLogin';
import { lookForNewest, restorePlaylist } from './storedPlaylist';

const log = getLogger('tv-store');

/** Builds the services of a connection and ties them to the store; brings the stored login and playlist back. */
export function createInitializationActions(store: TVStoreApi): InitializationActions {
  const loading = new SingleFlight<boolean>();
  // Calls that overlap share one run. Two runs side by side would each build a service, and the
  // store has room for the handle of one.
  const initializing = new SingleFlight<void>();

  return {
    initialize(deviceInfo) {
      return initializing.run(async () => {
        log.info('Inicializando TV Store com WebSocket integrado', { deviceInfo });
        try {
          releaseServices(store);
          store.setState({ error: null });
          makeServices(store);
          // Needs the new handles in place. `restorePlaylist` never rejects, so a failure here
          // comes from the `tvId`; it ends in the catch below, and `initialize` still resolves,
          // with `error` set.
          await Promise.all([restorePlaylist(store), bringTvId(store)]);
          // Comes after the restore because it looks for a login in the store and skips the
          // refresh without one. Not awaited, so a slow server doesn't hold up the start.
          void lookForNewest(store);
          log.info('TV Store inicializado com sucesso');
        } catch (error) {
          log.error('Erro na inicialização', { error: errorText(error) });
          store.setState({ error: 'Erro na inicialização' });
        }
      });
    },

    async reset() {
      log.debug('Resetando TV Store...');
      releaseServices(store);
      // `releaseServices` ends two other timers, not `_mediaSyncInterval`, so the sync needs its
      // own stop.
      store.getState().stopMediaSyncScheduler();
      // Only the store loses the login. The stored one stays, and the next `initialize` pairs the
      // screen again from it.
      endSession(store, { keepStored: true });
      store.setState({ error: null, reconnectAttempts: 0, medias: [], currentMediaIndex: 0 });
      stopStreaming(store);
      await batchQueueService.destroy();
    },

    /** Never rejects. */
    async loadPersistedAuthData() {
      const isLoaded = await loading.run(async () =>
        Boolean(
          await guarded(log.error, 'Erro ao carregar dados persistidos', () => hydratePersistedAuth(store)),
        ),
      );
      // Each caller asks the store again after the shared read: a login that is not held by then
      // counts as not loaded, even if the read went well.
      return isLoaded && holdsLogin(store.getState());
    },

    prepareForReload: createPrepareForReload(store),

    tellDecoderReleased() {
      // Without a reload under way the resolver is null and this does nothing. A second call
      // during one is harmless, since a promise settles once.
      store.getState()._decoderReleaseResolver?.();
    },
  };
}

async function bringTvId(store: TVStoreApi): Promise<void> {
  store.setState({ tvId: await tvIdentityManager.getOrCreate() });
}

function makeServices(store: TVStoreApi): void {
  // Both are handed over as functions, not as results, so the service can ask for the mode when it
  // needs it.
  const service = new WebSocketService(API_CONFIG.wsUrl, { shouldConnectToBackend, getAppMode });
  // All handles before any callback, so that every callback finds them.
  store.setState({
    _webSocketService: service,
    _authService: new AuthenticationService(service),
    _mediaController: createMediaController(store),
    _mediaService: new MediaService(),
  });
  registerWebSocketCallbacks(store, service);
}

/** Replaced services would go on writing into the store. */
function releaseServices(store: TVStoreApi): void {
  const { _webSocketService, _mediaController } = store.getState();
  // A failed disconnect is only logged, so that the controller is still disposed and the handles
  // are still cleared.
  guardedSync(log.warn, 'Falha no teardown do WebSocketService anterior (não crítico)', () =>
    _webSocketService?.disconnect(),
  );
  _mediaController?.dispose();
  stopTimers(store, '_priceTableFetchTimeout', '_streamingModeTimeout');
  // Late looks for a stored playlist compare the controller with the one they began with, so they
  // end once it is gone.
  store.setState({ _webSocketService: null, _mediaController: null });
}
