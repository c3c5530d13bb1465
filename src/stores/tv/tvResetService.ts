import { computeBackoffDelay } from '../../lib/computeBackoffDelay';
import { guarded } from '../../lib/guarded';
import { asRecord } from '../../lib/records';
import { sleep } from '../../lib/sleep';
import { tvIdentityManager } from '../../services/identity/tvIdentityManager';
import { getLogger } from '../../services/logging/getLogger';
import { pairCodeStorage } from '../../services/pairing/PairCodeStorage';
import { postUpdateGrace } from '../../services/restart/PostUpdateGrace';
import type { IncomingMessage } from '../../services/websocket/socketTypes';
import { forgetOwner } from './login/forgetOwner';
import { requestAndShowCode } from './pairing/pairingCode';
import { recordTransition } from './pairing/tvStateMachine';
import type { TVStoreApi } from './state';

const log = getLogger('tv-factory-reset');

/** So that the server has forgotten the old screen too. */
const PAUSE_BEFORE_CONNECT_MS = 500;
/** For a screen that the server turns away again and again. */
const PAUSE_BETWEEN_RESETS = { baseMs: 5_000, maxMs: 600_000 };

export interface FactoryResetOptions {
  reason?: string | undefined;
  /** The message that caused it. */
  message?: IncomingMessage;
  /** False for a caller that connects the screen itself, which then gets its code. */
  generateNewCode?: boolean;
}

/**
 * Makes the screen forget its account: content, credentials, identity, reports. Then it connects anew, as a screen
 * without an owner, which shows a code. Whoever has a reason just calls it: a second call does nothing while it runs.
 * Never rejects.
 */
export async function performFactoryReset(
  store: TVStoreApi,
  { reason, message, generateNewCode = true }: FactoryResetOptions,
): Promise<void> {
  if (reason === 'stuck_state_escalation' && postUpdateGrace.isPostOTAGracePeriodActive) {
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
    generateNewCode,
  });
  const { tvState, _resetsInARow, _webSocketService } = store.getState();
  const resets = _resetsInARow + 1;
  recordTransition(tvState, 'waiting_pairing', 'factory_reset', 'tvResetService');
  store.setState({ removalInProgress: true, _resetsInARow: resets, _wasRemoved: true });
  try {
    await guarded(log.warn, 'Falha ao desconectar WebSocket antes de gerar código', () =>
      _webSocketService?.disconnect(),
    );
    // Before the login: a screen that comes back with one from a power cut is turned away again. Without one, a copied
    // television would show a code that stands for the other.
    const identityWiped = guarded(log.warn, 'Falha ao limpar persistent tvId', () =>
      tvIdentityManager.forceWipe('tvResetService'),
    );
    await forgetOwner(store);
    await identityWiped;
    await takeNewIdentity(store);
    log.info('Factory reset completo ✅');
  } finally {
    store.setState({ removalInProgress: false });
  }
  if (!generateNewCode) return;
  // A connection that was made meanwhile has brought none.
  void requestAndShowCode(store, 'factory_reset');
  await sleep(
    resets === 1
      ? PAUSE_BEFORE_CONNECT_MS
      : computeBackoffDelay({ attempt: resets - 1, ...PAUSE_BETWEEN_RESETS }),
  );
  store.getState()._webSocketService?.connect();
}

async function takeNewIdentity(store: TVStoreApi): Promise<void> {
  await guarded(log.warn, 'Falha ao limpar código de pareamento persistido', () =>
    pairCodeStorage.clearPairCode(),
  );
  // Under the old one, whoever knows it could fetch the next owner's login.
  store.setState({ tvId: await tvIdentityManager.getOrCreate() });
}
