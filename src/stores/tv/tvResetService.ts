import { errorText } from '../../lib/errorText';
import { guarded } from '../../lib/guarded';
import { asRecord } from '../../lib/records';
import { sleep } from '../../lib/sleep';
import { httpService } from '../../services/http/httpService';
import { tvIdentityManager } from '../../services/identity/tvIdentityManager';
import { getLogger } from '../../services/logging/getLogger';
import { mediaCacheService } from '../../services/mediaCacheService';
import { persistenceService } from '../../services/persistenceService';
import { batchQueueService } from '../../services/queue/batchQueueService';
import { downloadEventQueueService } from '../../services/queue/downloadEventQueueService';
import type { IncomingMessage } from '../../services/websocket/socketTypes';
import { LOGGED_OUT } from './actions/pairing/authenticatedPatch';
import { pairCodeStorage } from './actions/pairing/PairCodeStorage';
import { buildPairingCodeMetadata } from './actions/pairing/pairingCodeMetadata';
import { createStartPairingMetadataTicker } from './actions/pairing/pairingMetadataTicker';
import { requestPairingCode } from './actions/pairing/requestPairingCode';
import { recordTransition } from './actions/pairing/tvStateMachine';
import { clearPairingPermanentStop } from './pairingPolling/pollingLatch';
import { isPostOTAGracePeriodActive } from './pairingPolling/postOTAGrace';
import type { GetTVStore, SetTVStore, TVStoreState } from './state';

const log = getLogger('tv-factory-reset');

/** For this long after a reset, stored credentials aren't loaded: they may still be on their way out. */
export const SUPPRESS_AUTH_MS = 15_000;
const PAUSE_AFTER_DISCONNECT_MS = 500;

export interface FactoryResetOptions {
  reason?: string | undefined;
  /** The message that caused it. */
  message?: IncomingMessage;
  generateNewCode?: boolean;
}

/**
 * Makes the screen forget its account: media, credentials, identity. Rejects when the media can't be wiped, and has
 * then touched nothing else, so that no customer's pictures are left on a screen without an owner.
 */
export async function performFactoryReset(
  set: SetTVStore,
  get: GetTVStore,
  options: FactoryResetOptions,
): Promise<void> {
  const { reason, message, generateNewCode = true } = options;
  if (reason === 'stuck_state_escalation' && isPostOTAGracePeriodActive()) {
    log.warn('Factory reset BLOQUEADO — watchdog escalation durante grace period pós-OTA');
    return;
  }
  log.info('Iniciando factory reset completo', {
    reason,
    wsReason: message && asRecord(message.data)['reason'],
    generateNewCode,
  });
  const service = get()._webSocketService;
  try {
    await wipeMedia();
    await wipeCredentials();
    await wipeIdentity();
    forgetInStore(set, get, {
      isGeneratingCode: generateNewCode,
      _webSocketService: get()._webSocketService ?? service,
    });
    // The engine would bring the old playlist back at its next look at the schedules.
    await guarded(log.warn, 'Falha ao esvaziar a playlist em reprodução', () =>
      get()._mediaController?.setMedias([]),
    );
    if (generateNewCode) await showNewCode(set, get);
    log.info('Factory reset completo ✅');
  } finally {
    set({ removalInProgress: false });
  }
}

async function wipeMedia(): Promise<void> {
  await guarded(log.debug, 'Falha ao desabilitar downloads', () => {
    mediaCacheService.setDownloadsEnabled(false);
    log.info('Downloads desabilitados');
  });
  try {
    await mediaCacheService.clearAll();
    log.info('Cache de mídias limpo');
  } catch (error) {
    log.warn('Falha ao limpar cache de mídia', { error: errorText(error) });
    throw new Error('Media cleanup failed', { cause: error });
  }
  await guarded(log.warn, 'Falha ao limpar fila de eventos', async () => {
    await downloadEventQueueService.clearQueue();
    log.info('Fila de eventos de download limpa');
  });
  // What the screen did for its old account must not be reported under the next one.
  await guarded(log.warn, 'Falha ao limpar fila de status', () => batchQueueService.clear());
  try {
    const size = await mediaCacheService.getCacheSize();
    if (size > 0) {
      log.error('Validação de limpeza falhou', { size });
      throw new Error('Media cleanup validation failed: cache not empty');
    }
    log.info('Validação de limpeza: cache vazio ✅');
  } catch (error) {
    log.error('Falha na validação de limpeza', { error: errorText(error) });
    throw error;
  }
}

async function wipeCredentials(): Promise<void> {
  const wipes = [
    {
      wipe: () => persistenceService.clearAllData(),
      done: 'Persistência (ALL DATA) limpa',
      failed: 'Falha clearAllData; tentando clearCompleteState',
    },
    {
      wipe: () => persistenceService.clearCompleteState(),
      done: 'Persistência (COMPLETE STATE) limpa',
      failed: 'Falha clearCompleteState; tentando clearAuthData',
    },
    {
      wipe: () => persistenceService.clearAuthData(),
      done: 'Persistência de auth limpa (fallback final)',
      failed: 'Falha no fallback de auth',
    },
  ];
  for (const { wipe, done, failed } of wipes) {
    try {
      await wipe();
      log.info(done);
      return;
    } catch (error) {
      log.warn(failed, { error: errorText(error) });
    }
  }
}

async function wipeIdentity(): Promise<void> {
  await guarded(log.warn, 'Falha ao limpar código de pareamento persistido', async () => {
    await pairCodeStorage.clearPairCode();
    log.info('Código de pareamento persistido limpo');
  });
  await guarded(log.warn, 'Falha ao limpar persistent tvId', async () => {
    if (await tvIdentityManager.forceWipe('tvResetService')) {
      log.info('Persistent tvId limpo (factory reset via guard)');
    } else {
      log.warn('Wipe de tvId negado pelo guard — investigar caller stack');
    }
  });
  await guarded(log.warn, 'Falha ao limpar httpService.token', () => {
    httpService.setAuthToken(null);
    log.info('httpService.token limpo');
  });
  await guarded(log.warn, 'Falha ao destravar permanentlyStopped no pairing polling', () =>
    clearPairingPermanentStop(),
  );
}

function forgetInStore(set: SetTVStore, get: GetTVStore, kept: Partial<TVStoreState>): void {
  recordTransition(get().tvState, 'waiting_pairing', 'factory_reset', 'tvResetService');
  set({
    ...LOGGED_OUT,
    tvState: 'waiting_pairing',
    pairingCode: '',
    pairingCodeMetadata: null,
    medias: [],
    _rawMedias: [],
    currentMediaIndex: 0,
    configMode: 'playlist',
    priceTable: null,
    priceTableCache: null,
    reconnectAttempts: 0,
    connecting: false,
    connected: false,
    error: null,
    codeGenerationError: null,
    _suppressPersistedAuthHydrationUntil: Date.now() + SUPPRESS_AUTH_MS,
    ...kept,
  });
  log.info('Estado da TV resetado');
}

/** On a fresh connection, so that the server has forgotten the old screen too. */
async function showNewCode(set: SetTVStore, get: GetTVStore): Promise<void> {
  const service = get()._webSocketService;
  if (!service) {
    set({ isGeneratingCode: false });
    return;
  }
  await guarded(log.warn, 'Falha ao desconectar WebSocket antes de gerar código', async () => {
    service.stopCodeRefresh();
    service.disconnect();
    log.info('WebSocket desconectado para forçar reconexão limpa');
    await sleep(PAUSE_AFTER_DISCONNECT_MS);
    // The screen's farewell was queued, and speaks of the old account.
    await batchQueueService.clear();
  });
  try {
    service.connect();
    service.invalidatePairingCode();
    const pairingCode = await requestPairingCode(get);
    if (!pairingCode) return set({ isGeneratingCode: false });
    set({
      pairingCode,
      pairingCodeMetadata: buildPairingCodeMetadata(pairingCode),
      isGeneratingCode: false,
    });
    log.info('Novo código gerado após reset', { code: pairingCode });
    createStartPairingMetadataTicker(set, get)();
  } catch (error) {
    log.error('Falha ao gerar código após reset, tentando reconexão', { error: errorText(error) });
    set({
      isGeneratingCode: false,
      codeGenerationError: errorText(error) || 'Falha ao gerar código de pareamento',
    });
    await guarded(log.error, 'Falha na reconexão fallback', () => {
      service.connect();
      log.info('Reconexão iniciada como fallback para geração de código');
    });
  }
}
