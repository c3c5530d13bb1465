import { computeBackoffDelay } from '../../../lib/computeBackoffDelay';
import { errorText } from '../../../lib/errorText';
import { guarded } from '../../../lib/guarded';
import { sleep } from '../../../lib/sleep';
import { HttpError, isRefusal } from '../../../services/http/HttpError';
import { getLogger } from '../../../services/logging/getLogger';
import { mediaCacheService } from '../../../services/mediaCacheService';
import { runMediaRefresh } from '../../../services/playlist/mediaRefreshGate';
import type { MediaSyncActions, TVStoreApi, TVStoreState } from '../state';
import { stopTimers } from '../stopTimers';
import { playStored } from './playStored';
import { recoverAuthentication } from '../login/playlistAuthRecovery';

const log = getLogger('tv-store');

const REFRESH_PERIOD_MS = 300_000;
const RETRY = { baseMs: 2_000, maxMs: 16_000 };
const ATTEMPTS = { usual: 3, afterUpdate: 5 };
/** An owner who edits on and on must not keep the server busy. */
const MOST_ANSWERS = 10;

/** Keeps the playlist in step with the server's. */
export function createMediaSyncActions(store: TVStoreApi): MediaSyncActions {
  const { getState: get, setState: set } = store;

  function stopMediaSyncScheduler(): void {
    if (!get()._mediaSyncInterval) return;
    stopTimers(store, '_mediaSyncInterval');
    log.info('Media sync scheduler stopped');
  }

  /** A tick that comes while a refresh runs joins it. */
  function tickAfter(waitMs: number): void {
    const _mediaSyncInterval = setTimeout(() => {
      tickAfter(REFRESH_PERIOD_MS);
      if (mediaCacheService.getDownloadsEnabled()) {
        refreshInBackground('scheduler_tick', 'Falha na sincronização periódica de mídias');
      } else {
        log.debug('MEDIA_REFRESH_BLOCKED (scheduler tick) downloads disabled');
      }
    }, waitMs);
    set({ _mediaSyncInterval });
  }

  function refreshInBackground(reason: string, failureText: string, force = false): void {
    void guarded(log.warn, failureText, () => get().refreshMediasNow(reason, force));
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
      // Screens that connect together after an outage don't stay in step.
      tickAfter(Math.random() * REFRESH_PERIOD_MS);
      log.info('Media sync scheduler started', { periodMs: REFRESH_PERIOD_MS });
      // A screen without a connection isn't told what changes, however short ago it has asked.
      refreshInBackground('scheduler_start', 'Falha no refresh imediato (scheduler start)', true);
    },

    async refreshMediasNow(reason, forceImmediate = false) {
      const result = await runMediaRefresh(() => refreshPlaylist(store), { reason, forceImmediate });
      if (result.status === 'failed') throw result.error;
    },
  };
}

/** A screen whose server gives no playlist goes on with the one that it has. */
async function refreshPlaylist(store: TVStoreApi): Promise<void> {
  const { _isRecentOTAReload: wasJustUpdated } = store.getState();
  const attempts = wasJustUpdated ? ATTEMPTS.afterUpdate : ATTEMPTS.usual;
  if (wasJustUpdated) {
    log.info(`MEDIA_REFRESH: OTA reload detected - using MAX_RETRIES=${attempts} to fetch from API`);
  }
  for (let attempt = 1; attempt <= attempts; attempt += 1) {
    log.info(`MEDIA_REFRESH: Tentativa ${attempt}/${attempts}`);
    try {
      await takeNewest(store);
      return;
    } catch (error) {
      const isLastAttempt = attempt === attempts;
      log.warn(`MEDIA_REFRESH: Tentativa ${attempt}/${attempts} falhou`, { error: errorText(error) });
      if (isRefusal(error) && !(await recoverAuthentication(store, { error, isLastAttempt }))) return;
      const isAnswered = error instanceof HttpError && error.isFromApi;
      if (!isAnswered) {
        log.warn('Servidor indisponível - usando cache local como fallback');
        if (await playStored(store)) {
          // Without a network the next attempts fail as well.
          log.info('Usando mídias em cache (modo offline)');
          return;
        }
      }
      if (isLastAttempt) break;
    }
    const pauseMs = computeBackoffDelay({ attempt, ...RETRY });
    log.info(`MEDIA_REFRESH: Aguardando ${pauseMs}ms antes de retry`);
    await sleep(pauseMs);
  }
  log.warn(`MEDIA_REFRESH: Todas ${attempts} tentativas falharam - usando cache local`);
  await playStored(store);
}

async function takeNewest(store: TVStoreApi, answersLeft = MOST_ANSWERS): Promise<void> {
  const { getState: get, setState: set } = store;
  const { _mediaService, _mediaController } = get();
  if (!_mediaService || !_mediaController) {
    log.warn('refreshMediasNow: services not ready');
    return;
  }
  const owner = ownerOf(get());
  if (!owner) {
    log.warn('Sem token de autenticação - impossível buscar mídias do servidor');
    return;
  }
  allowDownloads();
  const { received } = _mediaController;
  const medias = await _mediaService.getMedias();
  // Its owner may have gone while it came.
  if (ownerOf(get()) !== owner) return;
  // Or have changed the list: what was pushed meanwhile plays, and this answer may be older.
  if (_mediaController.received !== received && answersLeft > 1) return takeNewest(store, answersLeft - 1);
  await _mediaController.setMedias(medias);
  log.info(`✅ MEDIA_REFRESH: Playlist atualizada da API (${medias.length} mídias)`);
  if (!get()._isRecentOTAReload) return;
  set({ _isRecentOTAReload: false });
  log.info('OTA reload flag cleared after successful API fetch');
}

/** Whoever has switched them off for a restart that didn't come: a screen that gets playlists needs their files. */
function allowDownloads(): void {
  if (mediaCacheService.getDownloadsEnabled()) return;
  log.info('MEDIA_REFRESH: Re-habilitando downloads automaticamente');
  mediaCacheService.setDownloadsEnabled(true);
}

/** Null for a screen without an account. */
function ownerOf({ authenticated, token, userId }: TVStoreState): string | null {
  return authenticated && token ? userId : null;
}
