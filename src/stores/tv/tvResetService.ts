import { computeBackoffDelay } from '../../lib/computeBackoffDelay';
import { guarded } from '../../lib/guarded';
import { asRecord } from '../../lib/records';
import { sleep } from '../../lib/sleep';
import { tvIdentityManager } from '../../services/identity/tvIdentityManager';
import { getLogger } from '../../services/logging/getLogger';
import { pairCodeStorage } from '../../services/pairing/PairCodeStorage';
import { postUpdateGrace } from '../../services/restart/PostUpdateGrace';
import { persistenceService } from '../../services/persistenceService';
import type { IncomingMessage } from '../../services/websocket/socketTypes';
import { useLocalModeStore } from '../localModeStore';
import { requestAndShowCode } from './pairing/pairingCode';
import { recordTransition } from './pairing/tvStateMachine';
import { endSession } from './session';
import type { TVStoreApi } from './state';
import { stopTimers } from './stopTimers';
import { forgetAccount } from './workers';

const log = getLogger('tv-factory-reset');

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
    await forgetAccount(store);
    await wipeCredentials();
    await wipeIdentity(store, resets);
    // What was chosen went with everything else, and a removed screen waits for another account.
    await useLocalModeStore.getState().setMode('account');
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
  stopTimers(store, '_pairingMetadataInterval', '_codeRetryTimer', '_priceTableFetchTimeout');
  recordTransition(tvState, 'waiting_pairing', 'factory_reset', 'tvResetService');
  // The stored login goes last: a power cut in between must not leave pictures on a screen without an owner.
  endSession(store, { keepStored: true });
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
