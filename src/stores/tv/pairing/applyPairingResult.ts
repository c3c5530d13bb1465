import { errorText } from '../../../lib/errorText';
import { guarded } from '../../../lib/guarded';
import { sleep } from '../../../lib/sleep';
import type { PairingResult } from '../../../services/auth/authTokenResponse';
import { tvIdentityManager } from '../../../services/identity/tvIdentityManager';
import { getLogger } from '../../../services/logging/getLogger';
import { pairingPolling } from '../../../services/pairing/PairingPolling';
import { stuckStateWatchdog } from '../../../services/pairing/StuckStateWatchdog';
import { getAppMode, useLocalModeStore } from '../../localModeStore';
import { flushAuthedQueues, tellWhatIsThere } from '../reports';
import { copyMark } from '../login/copyMark';
import { beginSession, holdsLogin, storeLogin } from '../login/session';
import type { TVStoreApi } from '../state';
import { makeRoomFor } from '../login/forgetOwner';
import { recordTransition } from './tvStateMachine';

const log = getLogger('apply-pairing-result');

const EMPTY_PLAYLIST_RETRIES_MS = [3_000, 6_000, 10_000];

/**
 * Turns a pairing result into a paired screen. Every road ends here; the source names the road. Each step is guarded on
 * its own: a disk that refuses the record must not keep the screen from playing.
 */
export async function applyPairingResult(
  store: TVStoreApi,
  result: PairingResult,
  source: string,
): Promise<void> {
  const tag = `[${source}]`;
  if (store.getState().removalInProgress) {
    // It is of the account that the screen is leaving, and would outlive the reset on the disk.
    log.warn(`Pareamento ignorado: remoção em progresso ${tag}`);
    return;
  }
  pairingPolling.stopPairingPolling();
  const named = result.tvId.trim() ? result.tvId : ((await tvIdentityManager.peek()) ?? '');
  if (!named.trim()) {
    log.error(`Pareamento REJEITADO: tvId vazio (result + local) ${tag} — evita TV órfã`);
    return;
  }
  await makeRoomFor(store, result.userId);
  const login = { ...result, tvId: await settleIdentity(named, tag) };
  recordTransition(store.getState().tvState, 'paired', 'pairing_success', `applyPairingResult.${source}`);
  beginSession(store, login);
  // At once: what the dashboard orders while the first playlist comes is newer.
  if (login.screenLocked !== undefined) store.getState().applyScreenLock(login.screenLocked);
  void copyMark.set(null);
  // Where the disk hasn't told the mode, this one was only assumed, and a late "local" would take the screen away again.
  if (getAppMode() === 'account') void useLocalModeStore.getState().setMode('account');
  await storeLogin(store, login);

  const { _webSocketService: service } = store.getState();
  stuckStateWatchdog.startStuckStateWatchdog();
  await guarded(log.warn, `Falha ao iniciar sincronização de mídias ${tag}`, () =>
    fetchFirstPlaylist(store, tag),
  );
  // That can take a while, in which the owner may have removed the screen again.
  if (!holdsLogin(store.getState())) return;
  await guarded(log.warn, `Falha ao notificar ONLINE ${tag}`, () =>
    service?.sendStatusNotification('ONLINE', `authentication_success_${source}`),
  );
  tellWhatIsThere(store);
  flushAuthedQueues(`applyPairingResult.${source}`);
  log.info(`applyPairingResult concluído ${tag}`, {
    tvId: login.tvId,
    userId: login.userId,
    hasRefreshToken: Boolean(login.refreshToken),
  });
}

/** Makes the server's id the stored one; gives the id in effect. */
async function settleIdentity(tvId: string, tag: string): Promise<string> {
  try {
    const settled = await tvIdentityManager.syncWithServer(tvId);
    if (settled.trim()) return settled;
    log.warn(`syncWithServer retornou tvId vazio ${tag}`);
  } catch (error) {
    log.warn(`Falha ao sincronizar tvId via manager ${tag}`, { error: errorText(error) });
  }
  return tvId;
}

/** The server may need some seconds to publish the first playlist of a new screen. */
async function fetchFirstPlaylist(store: TVStoreApi, tag: string): Promise<void> {
  try {
    await store.getState().refreshMediasNow('pair_completed', true);
  } finally {
    // Whatever became of the first refresh: nothing else would ask for a playlist while the connection holds.
    if (!store.getState().isScreenLocked) store.getState().startMediaSyncScheduler();
  }
  for (const wait of EMPTY_PLAYLIST_RETRIES_MS) {
    if (store.getState()._rawMedias.length > 0) return;
    await sleep(wait);
    if (!holdsLogin(store.getState())) return;
    await store.getState().refreshMediasNow('pair_completed_retry', true);
  }
  if (store.getState()._rawMedias.length === 0) log.warn(`Nenhuma mídia após 3 retries ${tag}`);
}
