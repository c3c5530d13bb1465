/*
 * Steps through the playlist by handing each request to the media controller when the store has
 * one, and otherwise by writing currentMediaIndex itself.
 */
import { getLogger } from '../../../services/logging/getLogger';
import { clampMediaIndex } from '../mediaLists';
import type { GetTVStore, MediaActions, SetTVStore } from '../state';

const log = getLogger('tv-store');

/** Moving through the playlist: the playback engine does it, and while there is none, the index moves by itself. */
export function createMediaActions(set: SetTVStore, get: GetTVStore): MediaActions {
  function moveTo(currentMediaIndex: number, message: string) {
    set({ currentMediaIndex });
    log.debug(message, { index: currentMediaIndex });
  }

  return {
    nextMedia() {
      const { _mediaController, medias, currentMediaIndex } = get();
      if (_mediaController) void _mediaController.nextMedia();
      else moveTo(clampMediaIndex(medias.length, currentMediaIndex + 1), 'Próxima mídia (fallback)');
    },

    previousMedia() {
      const { _mediaController, currentMediaIndex } = get();
      // Without an engine it stops at the first item: from index 0, -1 becomes 0.
      if (_mediaController) void _mediaController.previousMedia();
      else moveTo(Math.max(currentMediaIndex - 1, 0), 'Mídia anterior (fallback)');
    },

    goToMedia(index) {
      const { _mediaController, medias } = get();
      // Without an engine, an index outside the list is ignored: with three items, 3 changes
      // nothing.
      if (_mediaController) void _mediaController.goToMedia(index);
      else if (index >= 0 && index < medias.length) moveTo(index, 'Ir para mídia (fallback)');
    },

    skipToNextCached() {
      // Gives false without an engine, since the store's own index can't tell what is cached.
      return get()._mediaController?.skipToNextCached() ?? false;
    },
  };
}
