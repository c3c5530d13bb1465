import { EVENT } from '../../../../constants/events';
import { errorText } from '../../../../lib/errorText';
import { guarded } from '../../../../lib/guarded';
import { sleep } from '../../../../lib/sleep';
import { device } from '../../../../platform';
import { httpService } from '../../../../services/http/httpService';
import { getLogger } from '../../../../services/logging/getLogger';
import { persistenceService } from '../../../../services/persistenceService';
import { healthConnectivityTracker } from '../../../../services/telemetry/healthConnectivityTracker';
import type { WebSocketService } from '../../../../services/websocket/WebSocketService';
import { ensureLayer2PollingActive } from '../../pairingPollingService';
import { sendToServer } from '../../sendToServer';
import type { GetTVStore, SetTVStore } from '../../state';
import { flushAuthedQueues } from '../pairing/authenticatedWork';
import { requestPairingCode } from '../pairing/requestPairingCode';
import { reportDownloads, startReports } from './reports';

const log = getLogger('tv-store');

const POST_OTA_RELOAD_KEY = '@quenvaris:post_ota_reload';
const SUPPRESSION_WINDOW_MS = 30_000;
const PAIRING_CHECK_MS = 60_000;

export interface OpenConnection {
  set: SetTVStore;
  get: GetTVStore;
  wsService: WebSocketService;
  startPairingMetadataTicker: () => void;
  /** False once this socket has closed, or another one has opened. */
  isCurrent: () => boolean;
}

/**
 * What a screen does when its socket has opened: its credentials, its report queues, then "authenticate" or a
 * pairing code, then the playlist. It ends early when the socket closes meanwhile.
 */
export async function runOpenSequence(connection: OpenConnection): Promise<void> {
  const { set, get, isCurrent } = connection;
  log.info('WebSocket conectado');
  healthConnectivityTracker.setServerConnected(true);
  set({ _lastConnectAttempt: Date.now(), connected: true, connecting: false, _isConnecting: false });

  const steps = [takePostUpdateFlag, bringCredentials, () => startReports(get), authenticateOrPair];
  for (const step of steps) {
    await step(connection);
    if (!isCurrent()) return;
  }

  get().startMediaSyncScheduler();
  flushAuthedQueues('boot.pending_session_events');
  reportDownloads(get);
  void watchPairing(connection);
  const { authenticated, tvState, token } = get();
  log.debug('onConnectionOpen completo', { authenticated, tvState, hadToken: Boolean(token) });
}

/** A screen that has just been updated tries harder to get its first playlist. */
async function takePostUpdateFlag({ set }: OpenConnection): Promise<void> {
  await guarded(log.warn, 'Erro ao verificar flag OTA (não crítico)', async () => {
    if ((await device.storage.get(POST_OTA_RELOAD_KEY)) !== 'true') return;
    log.info('Reload pós-OTA detectado na conexão');
    set({ _isRecentOTAReload: true });
    await device.storage.remove(POST_OTA_RELOAD_KEY);
  });
}

async function bringCredentials({ set, get, isCurrent }: OpenConnection): Promise<void> {
  const before = get();
  if (!before.token) httpService.setAuthToken(null);
  else before._mediaService?.setAuthToken(before.token);

  const suppressedUntil = before._suppressPersistedAuthHydrationUntil ?? 0;
  const remainingMs = suppressedUntil - Date.now();
  if (remainingMs > 0) {
    log.warn('Suprimindo hidratação de auth persistido (janela pós-unpair ativa)', {
      until: new Date(suppressedUntil).toISOString(),
      remainingMs,
    });
  } else if (!before._disableAuthHydration) {
    await get().loadPersistedAuthData();
  } else if (suppressedUntil === 0) {
    await liftHydrationBlock(set, get);
  }
  if (!isCurrent()) return;

  const { token, authenticated, _mediaService } = get();
  if (token) (_mediaService ?? httpService).setAuthToken(token);
  set({
    connected: true,
    _isConnecting: false,
    connecting: false,
    error: null,
    tvState: authenticated ? 'paired' : 'connecting',
  });
}

async function liftHydrationBlock(set: SetTVStore, get: GetTVStore): Promise<void> {
  await guarded(log.warn, 'Erro ao verificar storage para recovery _disableAuthHydration', async () => {
    const record = await persistenceService.getAuthData();
    if (!record?.token || !record.userId) return;
    log.info('Recovery _disableAuthHydration: token válido no storage, resetando flag');
    set({ _disableAuthHydration: false });
    await get().loadPersistedAuthData();
  });
}

async function authenticateOrPair(connection: OpenConnection): Promise<void> {
  const { get } = connection;
  const { token, _disableAuthHydration } = get();
  if (token && !_disableAuthHydration) {
    log.info('Autenticando conexão com token persistido (AUTHENTICATE)');
    sendToServer(get, EVENT.AUTHENTICATE, { token });
    return;
  }
  log.info('Sem token válido - gerando código de pareamento (suppress 30s)', {
    suppressionWindowMs: SUPPRESSION_WINDOW_MS,
  });
  const skipped = () => log.info('Geração de código pulada no boot: TV já autenticada (race benigno)');
  try {
    const code = await requestPairingCode(get, 'ensurePairingCodeGeneration');
    if (code) showFirstCode(connection, code);
    else skipped();
  } catch (error) {
    const text = errorText(error);
    if (text.includes('TV já autenticada')) skipped();
    else log.warn('Falha ao gerar código de pareamento no boot', { error: text });
  }
}

function showFirstCode({ set, get, startPairingMetadataTicker }: OpenConnection, pairingCode: string): void {
  set({
    pairingCode,
    tvState: 'waiting_pairing',
    error: null,
    _disableAuthHydration: false,
    _suppressPersistedAuthHydrationUntil: Date.now() + SUPPRESSION_WINDOW_MS,
  });
  startPairingMetadataTicker();
  ensureLayer2PollingActive(get().tvId, set, get, 'boot.initial_code');
}

/** A screen that is neither paired nor shows a code would stay so for as long as its connection holds. */
async function watchPairing(connection: OpenConnection): Promise<void> {
  const { set, get, wsService, isCurrent } = connection;
  for (;;) {
    await sleep(PAIRING_CHECK_MS);
    if (!isCurrent()) return;
    const { authenticated, removalInProgress, token, userId, tvState, codeGenerationError } = get();
    if (authenticated || removalInProgress) continue;
    if (token && userId) {
      // A word about an earlier attempt has put a login in doubt. Whether it is still good, its next use will show.
      set({ authenticated: true, tvState: 'paired', error: null });
      get().startMediaSyncScheduler();
      continue;
    }
    // An error stands in place of the code until a new attempt.
    const showsCode =
      tvState === 'waiting_pairing' && !codeGenerationError && wsService.getCurrentPairingCode() !== null;
    if (token || userId || showsCode || wsService.isGeneratingPairingCode()) continue;
    // A playlist that was applied after the pairing had ended: the screen would count as paired.
    if (tvState === 'playing' || tvState === 'paired') set({ tvState: 'connecting' });
    // Every request for a code can fail, and nobody may be there to press the button that tries again.
    await get().generateNewCode();
  }
}
