import { EVENT } from '../../../constants/events';
import { guarded } from '../../../lib/guarded';
import { getLogger } from '../../../services/logging/getLogger';
import { stuckStateWatchdog } from '../../../services/pairing/StuckStateWatchdog';
import { persistenceService } from '../../../services/persistenceService';
import { MediaController } from '../../../services/playlist/MediaController';
import type { MediaControllerCallbacks } from '../../../services/playlist/PlaylistStateManager';
import { downloadEventQueueService } from '../../../services/queue/downloadEventQueueService';
import { selectCurrentMedia } from '../selectors';
import type { TVStoreApi } from '../state';

const log = getLogger('tv-store');

/** The playback engine of the store. It goes on where the screen is. */
export function createMediaController(store: TVStoreApi): MediaController {
  const controller = new MediaController(createMediaControllerCallbacks(store));
  const { currentMediaIndex } = store.getState();
  controller.startAt({ mediaId: selectCurrentMedia(store.getState())?.id ?? null, currentMediaIndex });
  return controller;
}

/** How the engine writes what it plays into the store. */
export function createMediaControllerCallbacks(store: TVStoreApi): MediaControllerCallbacks {
  const { getState: get, setState: set } = store;
  return {
    onRawMediasUpdated(medias) {
      set({ _rawMedias: medias });
    },

    onMediasUpdated(medias, currentMediaIndex) {
      set({ medias, currentMediaIndex });
      stuckStateWatchdog.clearStuckStateWatchdog();
      void guarded(log.warn, 'Falha ao persistir estado de mídia (onMediasUpdated)', () =>
        persistenceService.updateMediaState({
          medias,
          currentMediaIndex,
          tvState: get().tvState,
          lastUpdated: new Date().toISOString(),
        }),
      );
    },

    onMediaChanged(media, currentMediaIndex) {
      const { playbackRefreshNonce } = get();
      set({
        currentMediaIndex,
        playbackRefreshNonce: media ? nextRefreshNonce(playbackRefreshNonce) : playbackRefreshNonce,
      });
      void guarded(log.warn, 'Falha ao persistir estado de mídia (onMediaChanged)', () =>
        persistenceService.savePlaylistPosition({ mediaId: media?.id ?? null, currentMediaIndex }),
      );
    },

    onDownloadsCompleted(medias) {
      const { tvId } = get();
      if (!tvId || medias.length === 0) return;
      log.info('Downloads completados - sincronizando status', { count: medias.length, tvId });
      const now = new Date().toISOString();
      void downloadEventQueueService.enqueue(EVENT.MEDIA_STATUS_SYNC, {
        medias: medias.map(({ id, fileSize, downloadedAt }) => ({
          media_id: id,
          status: 'downloaded',
          file_size: fileSize ?? 0,
          downloaded_at: downloadedAt ?? now,
        })),
        timestamp: now,
        tv_id: tvId,
      });
    },
  };
}

/** Counts up and begins again before numbers stop being exact. */
export function nextRefreshNonce(nonce = 0): number {
  return nonce >= Number.MAX_SAFE_INTEGER - 1 ? 0 : nonce + 1;
}
