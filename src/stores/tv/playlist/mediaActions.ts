import { getLogger } from '../../../services/logging/getLogger';
import { clampMediaIndex } from '../../../services/playlist/playlistChanges';
import { selectCurrentMedia } from '../selectors';
import type { MediaActions, TVStoreApi } from '../state';
import { nextRefreshNonce } from './mediaControllerCallbacks';

const log = getLogger('tv-store');
const refreshLog = getLogger('playback-refresh');

/** Moving through the playlist: the playback engine does it, and while there is none, the index moves by itself. */
export function createMediaActions(store: TVStoreApi): MediaActions {
  function moveTo(currentMediaIndex: number, message: string) {
    store.setState({ currentMediaIndex });
    log.debug(message, { index: currentMediaIndex });
  }

  return {
    nextMedia() {
      const { _mediaController, medias, currentMediaIndex } = store.getState();
      if (_mediaController) void _mediaController.nextMedia();
      else moveTo(clampMediaIndex(medias.length, currentMediaIndex + 1), 'Próxima mídia (fallback)');
    },

    previousMedia() {
      const { _mediaController, currentMediaIndex } = store.getState();
      if (_mediaController) void _mediaController.previousMedia();
      else moveTo(Math.max(currentMediaIndex - 1, 0), 'Mídia anterior (fallback)');
    },

    goToMedia(index) {
      const { _mediaController, medias } = store.getState();
      if (_mediaController) void _mediaController.goToMedia(index);
      else if (index >= 0 && index < medias.length) moveTo(index, 'Ir para mídia (fallback)');
    },

    refreshCurrentMedia() {
      const { currentMediaIndex, playbackRefreshNonce } = store.getState();
      store.setState({ playbackRefreshNonce: nextRefreshNonce(playbackRefreshNonce) });
      refreshLog.info('Forçando refresh de mídia atual', {
        index: currentMediaIndex,
        id: selectCurrentMedia(store.getState())?.id,
      });
    },

    skipToNextCached() {
      return store.getState()._mediaController?.skipToNextCached() ?? false;
    },

    takeFiles(medias) {
      store.getState()._mediaController?.takeFiles(medias);
    },
  };
}
