/*
 * Rebuilds the store at start-up from what the device has kept. A stored login is applied at once,
 * and a fresh playlist is fetched behind it; without one, the server is asked whether it knows the
 * device, and the pairing that it returns is saved and applied. The stored playlist comes last,
 * however the login went, and must not make an unpaired screen look paired. The store is the
 * shared state: the background steps read it again after their waits, because the login may have
 * changed meanwhile.
 */
import { errorText } from '../../../../lib/errorText';
import { guarded, guardedSync } from '../../../../lib/guarded';
import { httpService } from '../../../../services/http/httpService';
import { tvIdentityManager } from '../../../../services/identity/tvIdentityManager';
import type { RecoveredPairing } from '../../../../services/identity/tvRecoveryService';
import { getLogger } from '../../../../services/logging/getLogger';
import type { MediaController } from '../../../../services/media/MediaController';
import type { MediaService } from '../../../../services/media/MediaService';
import { mediaCacheService } from '../../../../services/mediaCacheService';
import { persistenceService } from '../../../../services/persistenceService';
import type { GetTVStore, SetTVStore } from '../../state';
import { buildAuthenticatedPatch } from '../pairing/authenticatedPatch';

const log = getLogger('tv-store');

interface Store {
  set: SetTVStore;
  get: GetTVStore;
}

interface Hydration {
  tvId: string;
  mediaService: MediaService;
  mediaController: MediaController;
}

/** Makes the store authenticated at start-up without waiting for the network, and brings the last playlist back. */
export async function hydratePersistedAuth(store: Store, hydration: Hydration): Promise<void> {
  // Null means that nothing is suppressed. While the window lasts, neither the storage nor the
  // server is asked for a login, but the playlist is still restored; at the very moment of the
  // limit the window is already over.
  const suppressedUntil = store.get()._suppressPersistedAuthHydrationUntil;
  if (suppressedUntil !== null && Date.now() < suppressedUntil) {
    log.warn('Suprimindo hidratação inicial de auth persistido (janela pós-unpair ativa)', {
      until: new Date(suppressedUntil).toISOString(),
    });
  } else {
    await guarded(log.error, 'Erro ao carregar auth persistido na inicialização', async () => {
      // The recovery runs only when no usable record was found, and hydrateFromStorage reports
      // that before it has touched the store. If reading the storage throws, the recovery is
      // skipped as well, since both share one guard.
      if (!(await hydrateFromStorage(store, hydration))) await recoverByDevice(store, hydration);
    });
  }
  // Not awaited, so checking the cached files doesn't hold up the start. It comes after the login
  // step because it looks at the authenticated flag to decide whether tvState must be put back.
  void restorePlaylist(store, hydration.mediaController);
}

async function hydrateFromStorage({ set, get }: Store, hydration: Hydration): Promise<boolean> {
  const { tvId, mediaService, mediaController } = hydration;
  const record = await persistenceService.getAuthData();
  // A record without a token or a user counts as no record, and false sends the caller on to the
  // recovery by device.
  if (!record?.token || !record.userId || !tvId) return false;
  log.info('Autenticação carregada do storage - hidratando store');
  // The tvId saved with the login wins; the current one only fills a gap.
  set(buildAuthenticatedPatch({ ...record, tvId: record.tvId || tvId }));
  // Must precede the fetch below, which needs the token.
  mediaService.setAuthToken(record.token);

  // The gate for refreshes works through the store's actions, which aren't there while the store initialises.
  log.debug('media-refresh-gate.bypass.initialize', { reason: 'store_actions_not_yet_registered' });
  void guarded(log.warn, 'Falha ao carregar playlist inicial em background (não crítico)', async () => {
    const medias = await mediaService.getMedias();
    // The screen may have been removed from its account while the server answered.
    if (medias.length === 0 || !get().authenticated) return;
    await mediaController.setMedias(medias);
    log.info('Playlist inicial carregada em background (non-blocking)', { count: medias.length });
  });
  return true;
}

/** A screen that lost its storage: the server may know the device. */
async function recoverByDevice({ set, get }: Store, { mediaService }: Hydration): Promise<void> {
  log.debug('Nenhum auth persistido válido encontrado na inicialização');
  // Without a pairing the store stays as it was, and the screen remains unpaired.
  const pairing = await guarded(log.warn, 'Tentativa de recovery por device falhou (não crítico)', () =>
    tvIdentityManager.tryRecoverFromServer(),
  );
  if (!pairing) return;
  const { accessToken, userId, expiresAt, recoveryCount } = pairing;
  log.info('Pareamento recuperado via fingerprint do dispositivo', { tvId: pairing.tvId, recoveryCount });

  // Saving comes first, but its failure doesn't stop the steps below: the login then lives in
  // memory for this run.
  await persistRecovered(pairing);
  set(buildAuthenticatedPatch({ token: accessToken, userId, tvId: pairing.tvId, expiresAt }));
  guardedSync(log.warn, 'Falha ao propagar token recuperado para serviços', () => {
    mediaService.setAuthToken(accessToken);
    httpService.setAuthToken(accessToken);
  });
  // The socket may have opened meanwhile, and found nobody to fetch a playlist for.
  if (get().connected) get().startMediaSyncScheduler();
}

async function persistRecovered(pairing: RecoveredPairing): Promise<void> {
  const { accessToken: token, refreshToken, userId, tvId, expiresAt, refreshExpiresAt } = pairing;
  const now = new Date().toISOString();
  await guarded(log.warn, 'Falha ao persistir auth recuperado (continuando in-memory)', () =>
    persistenceService.saveAuthData({
      token,
      refreshToken,
      userId,
      tvId,
      expiresAt,
      refreshExpiresAt,
      authenticatedAt: now,
      pairedAt: now,
    }),
  );
}

async function restorePlaylist({ set, get }: Store, mediaController: MediaController): Promise<void> {
  try {
    const stored = (await persistenceService.getCompleteState())?.mediaState;
    if (!stored || stored.medias.length === 0) {
      log.debug('Nenhuma playlist persistida para restaurar');
      return;
    }
    log.info('Restaurando playlist do storage (background)', {
      count: stored.medias.length,
      index: stored.currentMediaIndex,
    });
    // Checks each stored entry against the media cache. Promise.all keeps the order, on which the
    // comparison by position below relies; a single rejection gives up the whole restoration and
    // ends in the catch.
    const medias = await Promise.all(
      stored.medias.map((media) => mediaCacheService.reconcileMediaState(media)),
    );
    // Serves the log alone, as the reconciled list is used in any case. If the second of three
    // entries goes from downloaded to not downloaded, changed is 1.
    const changed = medias.filter((media, i) => media.isDownloaded !== stored.medias[i]?.isDownloaded).length;
    if (changed > 0) {
      log.warn('Reconciliação de mídias no boot: arquivos ausentes detectados', {
        changed,
        total: medias.length,
      });
    }

    // Remembered before setMedias, which can change it, so that the earlier value can be put back.
    const { tvState } = get();
    await mediaController.setMedias(medias);
    // A playlist makes the store "playing", which counts as authenticated: an unpaired screen would get no code.
    if (!get().authenticated && get().tvState === 'playing') set({ tvState });

    const index = stored.currentMediaIndex ?? 0;
    // Keeps the index inside the list, which may be shorter than when it was stored: index 4 with
    // three medias gives min(4, 2) = 2. For an empty list the limit is max(0, 1) - 1 = 0, and a
    // negative index is not followed.
    if (index >= 0) await mediaController.goToMedia(Math.min(index, Math.max(get().medias.length, 1) - 1));
  } catch (error) {
    log.warn('Falha ao restaurar playlist persistida', { error: errorText(error) });
  }
}
