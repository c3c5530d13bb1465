import { EVENT } from '../../../constants/events';
import { guarded } from '../../../lib/guarded';
import { getLogger } from '../../../services/logging/getLogger';
import { stuckStateWatchdog } from '../../../services/pairing/StuckStateWatchdog';
import { persistenceService } from '../../../services/persistenceService';
import type { MediaControllerCallbacks } from '../../../services/playlist/PlaylistStateManager';
import { downloadEventQueueService } from '../../../services/queue/downloadEventQueueService';
import type { TVStoreApi } from '../state';
import { materiallyDifferent, nextRefreshNonce, resolveCurrentMediaIndex } from './mediaLists';

const log = getLogger('tv-store');

/** How the playback engine writes what it plays into the store. */
export function createMediaControllerCallbacks(store: TVStoreApi): MediaControllerCallbacks {
  const { getState: get, setState: set } = store;
  return {
    onRawMediasUpdated(medias) {
      set({ _rawMedias: medias });
    },

    onMediasUpdated(medias) {
      const before = get();
      if (!materiallyDifferent(before.medias, medias)) return;
      const currentMediaIndex = resolveCurrentMediaIndex({
        medias,
        previousIndex: before.currentMediaIndex,
        anchorId: before.medias[before.currentMediaIndex]?.id,
      });
      set({ medias, currentMediaIndex });
      stuckStateWatchdog.clear();
      void guarded(log.warn, 'Falha ao persistir estado de mídia (onMediasUpdated)', () =>
        persistenceService.updateMediaState({
          medias,
          currentMediaIndex,
          tvState: get().tvState,
          lastUpdated: new Date().toISOString(),
        }),
      );
    },

    onMediaChanged(media, index) {
      const { currentMediaIndex, playbackRefreshNonce } = get();
      if (currentMediaIndex === index) {
        // The same item again: only the nonce tells the player to start it anew.
        set({ playbackRefreshNonce: nextRefreshNonce(playbackRefreshNonce) });
        return;
      }
      set({ currentMediaIndex: index });
      void guarded(log.warn, 'Falha ao persistir estado de mídia (onMediaChanged)', () =>
        persistenceService.savePlaylistPosition({ mediaId: media?.id ?? null, currentMediaIndex: index }),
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
