import { errorText } from '../../../lib/errorText';
import { sleep } from '../../../lib/sleep';
import { getLogger } from '../../../services/logging/getLogger';
import { runMediaRefresh } from '../../../services/media/mediaRefreshGate';
import { mediaCacheService } from '../../../services/mediaCacheService';
import type { MediaSyncActions, TVStoreApi, TVStoreState } from '../state';
import { isRefusal, recoverAuthentication } from './playlistAuthRecovery';

const log = getLogger('tv-store');

const REFRESH_PERIOD_MS = 300_000;
const FIRST_RETRY_MS = 2_000;
const ATTEMPTS = { usual: 3, afterUpdate: 5 };

/** Keeps the playlist in step with the server's. */
export function createMediaSyncActions(store: TVStoreApi): MediaSyncActions {
  const { getState: get, setState: set } = store;
  function stopMediaSyncScheduler(): void {
    const { _mediaSyncInterval } = get();
    if (!_mediaSyncInterval) return;
    clearInterval(_mediaSyncInterval);
    set({ _mediaSyncInterval: null });
    log.info('Media sync scheduler stopped');
  }

  function refreshInBackground(reason: string, failureText: string): void {
    get()
      .refreshMediasNow(reason)
      .catch((error: unknown) => log.warn(failureText, { error: errorText(error) }));
  }

  return {
    stopMediaSyncScheduler,

    startMediaSyncScheduler() {
      stopMediaSyncScheduler();
      if (!mediaCacheService.getDownloadsEnabled()) {
        log.info('Media scheduler not started (downloads disabled)');
        return;
      }
      const { authenticated, _mediaService } = get();
      if (!authenticated || !_mediaService) {
        log.debug('Media scheduler not started (missing auth or service)');
        return;
      }
      // A tick that comes while a refresh runs joins it.
      const _mediaSyncInterval = setInterval(() => {
        if (mediaCacheService.getDownloadsEnabled()) {
          refreshInBackground('scheduler_tick', 'Falha na sincronização periódica de mídias');
        } else {
          log.debug('MEDIA_REFRESH_BLOCKED (scheduler tick) downloads disabled');
        }
      }, REFRESH_PERIOD_MS);
      set({ _mediaSyncInterval });
      log.info('Media sync scheduler started', { periodMs: REFRESH_PERIOD_MS });
      refreshInBackground('scheduler_start', 'Falha no refresh imediato (scheduler start)');
    },

    async refreshMediasNow(reason, forceImmediate = false) {
      const result = await runMediaRefresh(() => refreshPlaylist(store), { reason, forceImmediate });
      if (result.status === 'failed') throw result.error;
    },
  };
}

/** Rejects when the server gives no playlist; the screen goes on with the one that it has. */
async function refreshPlaylist(store: TVStoreApi): Promise<void> {
  const { getState: get, setState: set } = store;
  const owner = ownerOf(get());
  const wasJustUpdated = get()._isRecentOTAReload;
  const attempts = wasJustUpdated ? ATTEMPTS.afterUpdate : ATTEMPTS.usual;

  for (let attempt = 1; ; attempt += 1) {
    const { _mediaService, _mediaController } = get();
    if (!_mediaService || !_mediaController) {
      log.warn('refreshMediasNow: services not ready');
      return;
    }
    // A playlist makes the store "playing", which counts as authenticated: an unpaired screen would get no code.
    if (!owner || ownerOf(get()) !== owner) return;
    try {
      const { medias, origin } = await _mediaService.getMedias();
      if (ownerOf(get()) !== owner) return;
      if (origin === 'cache' && get()._rawMedias.length > 0) return;
      await _mediaController.setMedias(medias);
      log.info(`✅ MEDIA_REFRESH: Playlist atualizada da API (${medias.length} mídias)`);
      if (wasJustUpdated) set({ _isRecentOTAReload: false });
      return;
    } catch (error) {
      const isLastAttempt = attempt >= attempts;
      log.warn(`MEDIA_REFRESH: Tentativa ${attempt}/${attempts} falhou`, { error: errorText(error) });
      if (isRefusal(error) && !(await recoverAuthentication(store, { error, isLastAttempt }))) return;
      if (isLastAttempt) throw error;
    }
    await sleep(FIRST_RETRY_MS * 2 ** (attempt - 1));
  }
}

/** Null for a screen without an account. */
function ownerOf({ authenticated, token, userId }: TVStoreState): string | null {
  return authenticated && token ? userId : null;
}
