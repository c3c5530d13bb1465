/*
 * Builds a screen's WebSocket, authentication and media services, wires them to the store and
 * brings back a stored login. initialize() tears down the former services, settles the identity,
 * stores the new handles, registers the callbacks and only then hydrates the login.
 * loadPersistedAuthData() is a separate way to the stored login, shared by overlapping callers,
 * and it checks the store again once the storage has answered. reset() logs the screen out in the
 * store and at the HTTP client.
 */
import { API_CONFIG } from '../../../constants/apiConfig';
import { errorText } from '../../../lib/errorText';
import { guarded, guardedSync } from '../../../lib/guarded';
import { SingleFlight } from '../../../lib/SingleFlight';
import { httpService } from '../../../services/http/httpService';
import { tvIdentityManager } from '../../../services/identity/tvIdentityManager';
import { getLogger } from '../../../services/logging/getLogger';
import { MediaController } from '../../../services/media/MediaController';
import { MediaService } from '../../../services/media/MediaService';
import { persistenceService } from '../../../services/persistenceService';
import { batchQueueService } from '../../../services/queue/batchQueueService';
import { AuthenticationService } from '../../../services/websocket/AuthenticationService';
import { WebSocketService } from '../../../services/websocket/WebSocketService';
import { getAppMode, shouldConnectToBackend } from '../../localModeStore';
import type { GetTVStore, InitializationActions, SetTVStore, TVStoreState } from '../state';
import { stopTimers } from '../stopTimers';
import { registerWebSocketCallbacks } from './connection/connectionCallbacks';
import { createMediaControllerCallbacks } from './connection/mediaControllerCallbacks';
import { hydratePersistedAuth } from './connection/persistedAuthHydration';
import { createUnauthorizedHandler } from './connection/unauthorizedHandler';
import type { MessageDispatcher } from './messages/messageHandlers';
import { buildAuthenticatedPatch } from './pairing/authenticatedPatch';
import { createPrepareForReload } from './prepareForReload';

const log = getLogger('tv-store');

/** Builds the services of a connection and ties them to the store; brings stored credentials back. */
export function createInitializationActions(
  set: SetTVStore,
  get: GetTVStore,
  dispatcher: MessageDispatcher,
  startPairingMetadataTicker: () => void,
): InitializationActions {
  const persistedAuthLoad = new SingleFlight<boolean>();

  return {
    async initialize(deviceInfo) {
      log.info('Inicializando TV Store com WebSocket integrado', { deviceInfo });
      if (get()._isInitializing) {
        log.warn('initialize() já em andamento - ignorando chamada duplicada (anti dupla-conexão WS)');
        return;
      }
      // Set before the first await, so a call made while this one waits is turned away above.
      set({ _isInitializing: true });
      try {
        // Done before the first await, so the old services don't run on while the identity is
        // fetched.
        releasePreviousServices(set, get());
        const tvId = await tvIdentityManager.getOrCreate();
        // A paired or playing screen, or one that holds a login, gets its own tvState written
        // back. Any other starts again at 'initializing', which also clears an earlier 'error'.
        set({
          tvId,
          tvState: keepsItsState(get()) ? get().tvState : 'initializing',
          error: null,
          connecting: false,
          streamingMode: 'idle',
        });

        const wsService = new WebSocketService(API_CONFIG.wsUrl, { shouldConnectToBackend, getAppMode });
        const mediaController = new MediaController(createMediaControllerCallbacks(set, get));
        const mediaService = new MediaService();
        // All handles before any callback, so that every callback finds them.
        set({
          _webSocketService: wsService,
          _authService: new AuthenticationService(wsService),
          _mediaController: mediaController,
          _mediaService: mediaService,
        });
        // Both this handler and the socket callbacks are in place before the login is brought back
        // below.
        httpService.setOnUnauthorized(createUnauthorizedHandler({ set, get }));
        registerWebSocketCallbacks({ set, get }, { wsService, deviceInfo, startPairingMetadataTicker });
        await hydratePersistedAuth({ set, get }, { tvId, mediaService, mediaController });
        log.info('TV Store inicializado com sucesso');
      } catch (error) {
        // A thrown value that isn't an Error has no stack to log: a thrown string is logged with
        // the name 'string'.
        const { name, stack } = error instanceof Error ? error : { name: typeof error, stack: undefined };
        log.error('Erro na inicialização', { message: errorText(error), name, stack });
        // The failure ends here: the promise still resolves, and callers learn of it from error
        // and tvState.
        set({ error: 'Erro na inicialização', tvState: 'error' });
      } finally {
        // Runs after a failure too; otherwise every later initialize() would be ignored as a
        // duplicate.
        set({ _isInitializing: false });
      }
    },

    async reset() {
      log.debug('Resetando TV Store...');
      // The socket is closed while its handle is still in the store, because the patch below sets
      // it to null. That patch leaves tvId out, so the screen keeps its identity.
      get()._webSocketService?.disconnect();
      void guarded(log.debug, 'Falha ao encerrar batchQueueService', () => batchQueueService.destroy());
      guardedSync(log.debug, 'Falha ao parar sincronização de mídias', () => get().stopMediaSyncScheduler());
      stopTimers(set, get, '_pairingMetadataInterval', '_priceTableFetchTimeout', '_streamingModeTimeout');
      httpService.setAuthToken(null);
      log.info('httpService.token limpo (reset)');
      set({
        connected: false,
        tvState: 'initializing',
        error: null,
        connecting: false,
        authenticated: false,
        token: null,
        userId: null,
        pairingCode: '',
        pairingCodeData: null,
        pairingCodeMetadata: null,
        medias: [],
        currentMediaIndex: 0,
        reconnectAttempts: 0,
        _webSocketService: null,
        streamingMode: 'idle',
      });
      log.debug('TV Store resetado');
    },

    loadPersistedAuthData() {
      if (persistedAuthLoad.isRunning) {
        log.debug('loadPersistedAuthData já em execução - aguardando resultado compartilhado');
      }
      // A caller that comes during a load gets that load's result; once it has ended, the next
      // call starts a new one. Errors become false, so a caller can't tell a failed read from an
      // absent login.
      return persistedAuthLoad.run(async () => {
        try {
          return await loadPersistedAuth(set, get);
        } catch (error) {
          log.error('Erro ao carregar dados persistidos', { error: errorText(error) });
          return false;
        }
      });
    },

    prepareForReload: createPrepareForReload(set, get),

    _handleWebSocketMessage(message) {
      log.debug('Mensagem WebSocket recebida via _handleWebSocketMessage', {
        type: message.type,
        hasData: message.data !== undefined,
      });
      dispatcher.handleWebSocketMessage(message);
    },
  };
}

function releasePreviousServices(
  set: SetTVStore,
  { _webSocketService, _mediaController }: TVStoreState,
): void {
  if (_webSocketService) {
    log.warn('initialize(): WebSocketService anterior detectado - fazendo teardown antes de recriar');
    guardedSync(log.warn, 'Falha no teardown do WebSocketService anterior (não crítico)', () =>
      _webSocketService.disconnect(),
    );
    // Its socket may take long to report its end, and is not listened to any more when there is a new one.
    set({ connected: false, _isConnecting: false });
  }
  // A replaced engine would go on writing its playlist into the store.
  _mediaController?.dispose();
}

/** A screen that is paired stays so while its services are made anew. */
function keepsItsState(state: TVStoreState): boolean {
  return state.tvState === 'paired' || state.tvState === 'playing' || holdsLogin(state);
}

/**
 * Gives true when the store holds a login at the end, whether it was there already or came from
 * storage, and false when loading is blocked or nothing complete is stored. State is read through
 * get() after the waits, because a pairing or a removal can happen meanwhile.
 */
async function loadPersistedAuth(set: SetTVStore, get: GetTVStore): Promise<boolean> {
  log.debug('Carregando dados de autenticação persistidos');
  if (!mayLoad(get())) return false;
  // Comes before the login is looked for, so a lock is restored even when no login is stored.
  await guarded(log.warn, 'Falha ao restaurar screen lock no boot', () => get().restorePersistedScreenLock());
  // With a login in memory the stored one isn't read, so an older record can't overwrite it.
  if (holdsLogin(get())) {
    set({ tvState: 'paired', error: null });
    return true;
  }

  const record = await persistenceService.getAuthData();
  const configMode = await storedConfigMode();
  // A token without a user, or the reverse, counts as no login.
  if (!record?.token || !record.userId) {
    log.debug('Nenhum dado de autenticação válido encontrado');
    return false;
  }
  // While the storage answered, the screen may have been paired anew, or removed.
  if (holdsLogin(get())) return true;
  if (!mayLoad(get())) return false;

  const { token, userId, expiresAt } = record;
  const { _mediaService, tvId } = get();
  // The token reaches the HTTP side before the store says authenticated, so whoever reacts to the
  // store can already make requests with it.
  if (_mediaService) {
    _mediaService.setAuthToken(token);
    log.info('Token sincronizado com httpService em loadPersistedAuthData', { tokenLength: token.length });
  } else {
    httpService.setAuthToken(token);
    log.warn('_mediaService não disponível - usando httpService diretamente', { tokenLength: token.length });
  }
  // The id stored with the login wins; the screen's own fills in when the record has none.
  set(buildAuthenticatedPatch({ token, userId, tvId: record.tvId || tvId, expiresAt }, { configMode }));
  log.info('Auth persistido carregado com sucesso', { tvId: get().tvId, userId, mode: configMode });

  if (configMode === 'price_table') {
    // The login is already in the store here, so a table that can't be loaded doesn't change the
    // result.
    await guarded(log.warn, 'Falha ao hidratar price table no boot (não bloqueante)', () =>
      get().hydratePriceTableFromCache(),
    );
  }
  return true;
}

/**
 * The switch outweighs the window. A window ending at 15000 blocks at 14999 and lets through at
 * 15000; null means there is none.
 */
function mayLoad({ _disableAuthHydration, _suppressPersistedAuthHydrationUntil }: TVStoreState): boolean {
  if (_disableAuthHydration) {
    log.warn('loadPersistedAuthData bloqueado: _disableAuthHydration=true');
    return false;
  }
  if (_suppressPersistedAuthHydrationUntil === null || Date.now() >= _suppressPersistedAuthHydrationUntil) {
    return true;
  }
  log.warn('Suprimindo loadPersistedAuthData (janela pós-unpair ativa)', {
    until: new Date(_suppressPersistedAuthHydrationUntil).toISOString(),
  });
  return false;
}

/**
 * The flag alone isn't enough: handleTvPaired() can set authenticated without bringing a token,
 * and that must not stop a stored login from loading.
 */
function holdsLogin({ authenticated, token, userId }: TVStoreState): boolean {
  return authenticated && Boolean(token && userId);
}

/**
 * Falls back to 'playlist' when no mode is stored or the read gave nothing.
 */
async function storedConfigMode(): Promise<TVStoreState['configMode']> {
  const stored = await guarded(log.warn, 'Erro ao carregar config_mode (não crítico)', () =>
    persistenceService.loadPriceTableData(),
  );
  if (!stored?.configMode) return 'playlist';
  log.info('Config mode restaurado do storage (PRE-INIT)', { configMode: stored.configMode });
  return stored.configMode;
}
