import { errorText } from '../../../../lib/errorText';
import { guarded } from '../../../../lib/guarded';
import { sleep } from '../../../../lib/sleep';
import { withoutAbsent } from '../../../../lib/withoutAbsent';
import { tvIdentityManager } from '../../../../services/identity/tvIdentityManager';
import { getLogger } from '../../../../services/logging/getLogger';
import { mediaCacheService } from '../../../../services/mediaCacheService';
import { persistenceService } from '../../../../services/persistenceService';
import { startStuckStateWatchdog } from '../../pairingPolling/stuckStateWatchdog';
import type { GetTVStore, SetTVStore } from '../../state';
import { buildAuthenticatedPatch } from './authenticatedPatch';
import {
  flushAuthedQueues,
  sendMediaStatusSync,
  sendRadioStateSync,
  syncAuthToken,
} from './authenticatedWork';
import { recordTransition } from './tvStateMachine';

const log = getLogger('apply-pairing-result');

const EMPTY_PLAYLIST_RETRIES_MS = [3_000, 6_000, 10_000];

export interface PairingResult {
  token: string;
  userId: string;
  /** As the server knows the screen; may be empty. */
  tvId: string;
  expiresAt?: string;
  refreshToken?: string;
  refreshExpiresAt?: string;
}

/** The road by which the result came. */
export type PairingSource =
  | 'handleTvCodeAuthenticate'
  | 'handleTvPairingToken'
  | 'handleTvPaired'
  | 'handlePairingProcessComplete'
  | 'restPolling';

/**
 * Turns a pairing result into an authenticated screen. Every road ends here. Each step is guarded on its own: a
 * disk that refuses the record must not keep the screen from playing.
 */
export async function applyPairingResult(
  set: SetTVStore,
  get: GetTVStore,
  result: PairingResult,
  source: PairingSource,
): Promise<void> {
  const tag = `[${source}]`;
  const { removalInProgress, authenticated } = get();
  if (removalInProgress && authenticated) {
    // They are of the account that the screen is leaving, and would outlive the reset on the disk.
    log.warn(`Pareamento ignorado: remoção em progresso ${tag}`);
    return;
  }
  const named = result.tvId.trim() ? result.tvId : ((await tvIdentityManager.peek()) ?? '');
  if (!named.trim()) {
    log.error(`Pareamento REJEITADO: tvId vazio (result + local) ${tag} — evita TV órfã`);
    return;
  }

  syncAuthToken(get(), result.token, source);
  const tvId = await settleIdentity(named, tag);
  recordTransition(get().tvState, 'paired', 'pairing_success', `applyPairingResult.${source}`);
  set(
    buildAuthenticatedPatch(
      { ...result, tvId },
      { _tokenIssuedAt: Date.now(), pairingCode: '', pairingCodeData: null },
    ),
  );
  await persist({ ...result, tvId }, tag);

  await guarded(log.warn, `Aviso ao limpar código de pareamento (não crítico) ${tag}`, () => {
    get()._webSocketService?.markPairingCodeAsUsed();
    get()._webSocketService?.stopCodeRefresh();
  });
  await guarded(log.warn, `Falha ao habilitar downloads ${tag}`, () =>
    mediaCacheService.setDownloadsEnabled(true),
  );
  await guarded(log.warn, `Falha ao iniciar sincronização de mídias ${tag}`, () => startMediaSync(get, tag));
  // That can take a while, in which the owner may have removed the screen again.
  if (!get().authenticated) return;
  await guarded(log.warn, `Falha ao notificar ONLINE ${tag}`, () =>
    get()._webSocketService?.sendStatusNotification('ONLINE', `authentication_success_${source}`),
  );
  void sendMediaStatusSync(get());
  void sendRadioStateSync(get());
  flushAuthedQueues(`applyPairingResult.${source}`);
  await guarded(log.warn, `Falha ao iniciar stuck state watchdog ${tag}`, () =>
    startStuckStateWatchdog(set, get),
  );
  log.info(`applyPairingResult concluído ${tag}`, {
    tvId: result.tvId,
    userId: result.userId,
    hasRefreshToken: Boolean(result.refreshToken),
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

async function persist(result: PairingResult, tag: string): Promise<void> {
  const { token, userId, tvId, refreshToken, expiresAt, refreshExpiresAt } = result;
  const now = new Date().toISOString();
  try {
    await persistenceService.saveAuthData({
      token,
      userId,
      tvId,
      authenticatedAt: now,
      pairedAt: now,
      ...withoutAbsent({ refreshToken, expiresAt, refreshExpiresAt }),
    });
    log.info(`Dados de autenticação persistidos ${tag}`);
  } catch (error) {
    log.error(`Falha ao persistir dados de autenticação ${tag}`, { error: errorText(error) });
  }
}

/** The server may need some seconds to publish the first playlist of a new screen. */
async function startMediaSync(get: GetTVStore, tag: string): Promise<void> {
  try {
    await get().refreshMediasNow('pair_completed', true);
  } finally {
    // Whatever became of the first refresh: nothing else would ask for a playlist while the connection holds.
    get().startMediaSyncScheduler();
  }
  for (const wait of EMPTY_PLAYLIST_RETRIES_MS) {
    if (get().medias.length > 0) return;
    await sleep(wait);
    if (!get().authenticated) return;
    await get().refreshMediasNow('pair_completed_retry', true);
  }
  if (get().medias.length === 0) log.warn(`Nenhuma mídia após 3 retries ${tag}`);
}
