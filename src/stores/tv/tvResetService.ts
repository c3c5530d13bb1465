import { computeBackoffDelay } from '../../lib/computeBackoffDelay';
import { errorText } from '../../lib/errorText';
import { guarded } from '../../lib/guarded';
import { asRecord } from '../../lib/records';
import { sleep } from '../../lib/sleep';
import { tvIdentityManager } from '../../services/identity/tvIdentityManager';
import { LogBufferService } from '../../services/logBuffer';
import { getLogger } from '../../services/logging/getLogger';
import { mediaCacheService } from '../../services/mediaCacheService';
import { pairCodeStorage } from '../../services/pairing/PairCodeStorage';
import { pairingPolling } from '../../services/pairing/PairingPolling';
import { postUpdateGrace } from '../../services/restart/PostUpdateGrace';
import { stuckStateWatchdog } from '../../services/pairing/StuckStateWatchdog';
import { persistenceService } from '../../services/persistenceService';
import { clearReports } from '../../services/telemetry/reports';
import type { IncomingMessage } from '../../services/websocket/socketTypes';
import { requestAndShowCode } from './pairing/pairingCode';
import { recordTransition } from './pairing/tvStateMachine';
import { endSession } from './session';
import type { TVStoreApi } from './state';
import { stopTimers } from './stopTimers';

const log = getLogger('tv-factory-reset');

const MOST_MEDIA_WIPES = 6;
const MEDIA_WIPE_PAUSE = { baseMs: 5_000, maxMs: 60_000 };
/** So that the server has forgotten the old screen too. */
const PAUSE_BEFORE_CONNECT_MS = 500;
/** For a screen that the server turns away again and again. */
const PAUSE_BETWEEN_RESETS = { baseMs: 5_000, maxMs: 600_000 };

export interface FactoryResetOptions {
  reason?: string | undefined;
  /** The message that caused it. */
  message?: IncomingMessage;
}

/**
 * Makes the screen forget its account: content, credentials, identity, reports. Then it connects anew, as a screen
 * without an owner, which shows a code. Whoever has a reason just calls it: a second call does nothing while it runs.
 * Never rejects.
 */
export async function performFactoryReset(
  store: TVStoreApi,
  { reason, message }: FactoryResetOptions,
): Promise<void> {
  if (reason === 'stuck_state_escalation' && postUpdateGrace.isActive) {
    log.warn('Factory reset BLOQUEADO — watchdog escalation durante grace period pós-OTA');
    return;
  }
  if (store.getState().removalInProgress) {
    log.info('Factory reset já em progresso — ignorando gatilho duplicado', { reason });
    return;
  }
  log.info('Iniciando factory reset completo', {
    reason,
    wsReason: message && asRecord(message.data)['reason'],
  });
  const resets = store.getState()._resetsInARow + 1;
  store.setState({ removalInProgress: true, _resetsInARow: resets });
  try {
    await forgetInMemory(store);
    await wipeMedia();
    await wipeCredentials();
    await wipeIdentity(store, resets);
    await clearReports();
    await guarded(log.warn, 'Falha ao esvaziar o log ao vivo', forgetLog);
    log.info('Factory reset completo ✅');
  } finally {
    store.setState({ removalInProgress: false });
  }
  // A connection that was made meanwhile has brought none.
  void requestAndShowCode(store, 'factory_reset');
  await sleep(
    resets === 1
      ? PAUSE_BEFORE_CONNECT_MS
      : computeBackoffDelay({ attempt: resets - 1, ...PAUSE_BETWEEN_RESETS }),
  );
  store.getState()._webSocketService?.connect();
}

/** Comes first: from here on nothing of the old owner is to be seen, however long the rest takes. */
async function forgetInMemory(store: TVStoreApi): Promise<void> {
  const { tvState, _webSocketService, _mediaController } = store.getState();
  pairingPolling.stop();
  pairingPolling.allowAgain();
  stuckStateWatchdog.clear();
  stopTimers(store, '_pairingMetadataInterval', '_codeRetryTimer', '_priceTableFetchTimeout');
  recordTransition(tvState, 'waiting_pairing', 'factory_reset', 'tvResetService');
  // The stored login goes last: a power cut in between must not leave pictures on a screen without an owner.
  endSession(store, { keepStored: true, tvState: 'waiting_pairing' });
  store.setState({
    pairingCode: '',
    pairingCodeMetadata: null,
    medias: [],
    _rawMedias: [],
    currentMediaIndex: 0,
    configMode: 'playlist',
    priceTable: null,
    priceTableCache: null,
    error: null,
    codeGenerationError: null,
    // Whoever removed it wants a code, not the old pairing back.
    _hasAskedForDevice: true,
  });
  await guarded(log.warn, 'Falha ao desconectar WebSocket', () => _webSocketService?.disconnect());
  // The engine would bring the old playlist back at its next look at the schedules.
  await guarded(log.warn, 'Falha ao esvaziar a playlist em reprodução', () =>
    _mediaController?.setMedias([]),
  );
}

/**
 * A disk that refuses is asked again. One that refuses for good must not keep the screen from a new owner: no list
 * names the files any more, and the cache removes such files by itself.
 */
async function wipeMedia(): Promise<void> {
  await guarded(log.debug, 'Falha ao desabilitar downloads', () =>
    mediaCacheService.setDownloadsEnabled(false),
  );
  for (let attempt = 1; ; attempt += 1) {
    try {
      await mediaCacheService.clearAll();
      const size = await mediaCacheService.getCacheSize();
      if (size === 0) return;
      log.error('Validação de limpeza falhou', { size, attempt });
    } catch (error) {
      log.warn('Falha ao limpar cache de mídia', { attempt, error: errorText(error) });
    }
    if (attempt >= MOST_MEDIA_WIPES) return;
    await sleep(computeBackoffDelay({ attempt, ...MEDIA_WIPE_PAUSE }));
  }
}

/** The next owner's dashboard must not read what the screen did for this one. */
function forgetLog(): void {
  const buffer = LogBufferService.getInstance();
  buffer.stopStreaming();
  buffer.clearBuffer();
}

async function wipeCredentials(): Promise<void> {
  const wipes = [
    () => persistenceService.clearAllData(),
    () => persistenceService.clearCompleteState(),
    () => persistenceService.clearAuthData(),
  ];
  for (const wipe of wipes) {
    const isDone = await guarded(log.warn, 'Falha ao limpar persistência', async () => {
      await wipe();
      return true;
    });
    if (isDone) return;
  }
}

async function wipeIdentity(store: TVStoreApi, resets: number): Promise<void> {
  await guarded(log.warn, 'Falha ao limpar código de pareamento persistido', () =>
    pairCodeStorage.clearPairCode(),
  );
  await guarded(log.warn, 'Falha ao limpar persistent tvId', () =>
    tvIdentityManager.forceWipe('tvResetService'),
  );
  if (resets === 1) return;
  // The server doesn't take the id that this run began with.
  store.setState({ tvId: await tvIdentityManager.getOrCreate() });
}
