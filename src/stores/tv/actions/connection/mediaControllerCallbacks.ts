/*
 * Writes the playback engine's reports into the store: the raw list, the playable list, the item
 * being shown and finished downloads. A changed list or position is also persisted, so that both
 * survive a restart. Finished downloads leave the store alone and go to the server through the
 * event queue.
 */
import { EVENT } from '../../../../constants/events';
import { errorText } from '../../../../lib/errorText';
import { getLogger } from '../../../../services/logging/getLogger';
import type { MediaControllerCallbacks } from '../../../../services/media/MediaController';
import { persistenceService } from '../../../../services/persistenceService';
import { downloadEventQueueService } from '../../../../services/queue/downloadEventQueueService';
import { materiallyDifferent, nextRefreshNonce, resolveCurrentMediaIndex } from '../../mediaLists';
import { clearStuckStateWatchdog } from '../../pairingPollingService';
import type { GetTVStore, SetTVStore, TVStoreState } from '../../state';

const log = getLogger('tv-store');

/** How the playback engine writes what it plays into the store. */
export function createMediaControllerCallbacks(set: SetTVStore, get: GetTVStore): MediaControllerCallbacks {
  return {
    // Kept apart from `medias`: a filled raw list beside an empty `medias` tells the view that a
    // playlist exists although nothing of it plays now.
    onRawMediasUpdated(medias) {
      set({ _rawMedias: medias });
    },

    onMediasUpdated(medias) {
      const before = get();
      // A list that doesn't materially differ leaves index, state and storage untouched.
      if (!materiallyDifferent(before.medias, medias)) return;
      // The id goes along because an index alone would point elsewhere after an insertion: b is at
      // 1 in [a, b] but at 2 in [x, a, b].
      const currentMediaIndex = resolveCurrentMediaIndex({
        medias,
        previousIndex: before.currentMediaIndex,
        anchorId: before.medias[before.currentMediaIndex]?.id,
      });
      set({ medias, currentMediaIndex, tvState: medias.length > 0 ? 'playing' : 'paired' });
      clearStuckStateWatchdog();
      persistPosition(
        { medias, currentMediaIndex, tvState: before.tvState },
        'Falha ao persistir estado de mídia (onMediasUpdated)',
      );
    },

    onMediaChanged(_media, index) {
      const { currentMediaIndex, playbackRefreshNonce, medias, tvState } = get();
      if (currentMediaIndex === index) {
        // The same item again: only the nonce tells the player to start it anew.
        set({ playbackRefreshNonce: nextRefreshNonce(playbackRefreshNonce) });
        // The position hasn't moved, so there is nothing to persist.
        return;
      }
      set({ currentMediaIndex: index });
      persistPosition(
        { medias, currentMediaIndex: index, tvState },
        'Falha ao persistir estado de mídia (onMediaChanged)',
      );
    },

    onDownloadsCompleted(medias) {
      const { tvId } = get();
      if (!tvId || medias.length === 0) return;
      log.info('Downloads completados - sincronizando status', { count: medias.length, tvId });
      // One time for the whole batch, which also stands in for an item without a download time of
      // its own.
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

/**
 * Runs in the background: a failed write is logged under the caller's text and doesn't hold up
 * playback.
 */
function persistPosition(
  position: Pick<TVStoreState, 'medias' | 'currentMediaIndex' | 'tvState'>,
  failureText: string,
): void {
  persistenceService
    .updateMediaState({ ...position, lastUpdated: new Date().toISOString() })
    .catch((error: unknown) => log.warn(failureText, { error: errorText(error) }));
}
