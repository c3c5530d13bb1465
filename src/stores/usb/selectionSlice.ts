/*
 * Keeps the ticked files of the listed stick in the order in which they were ticked. Every change
 * goes through `select`, which writes the ids, the order and the `selected` mark of the files in
 * one step, so that the three can't disagree. `startPlaylist` later plays that order.
 */
import { getLogger } from '../../services/logging/getLogger';
import { USB_MAX_MEDIAS } from '../../services/usb/usbServices';
import type { GetState, SelectionActions, SetState } from './state';

const log = getLogger('usb-playlist-store');

/** Which files somebody has ticked, and in which order. */
export function createSelectionSlice(set: SetState, get: GetState): SelectionActions {
  const select = (ids: readonly string[]) =>
    set(({ medias }) => ({
      selectedMediaIds: ids,
      selectionOrder: ids,
      // Of thousands, only those that change are made anew, and drawn again.
      medias: medias.map((file) => {
        const selected = ids.includes(file.id);
        return file.selected === selected ? file : { ...file, selected };
      }),
    }));

  return {
    toggleMediaSelection(id) {
      const { selectionOrder, canSelectMore } = get();
      // Asked before the limit, so a full selection can still be made smaller. A file that is
      // ticked again goes to the end: a, b, c without b and then with it is a, c, b.
      if (selectionOrder.includes(id)) select(selectionOrder.filter((each) => each !== id));
      else if (canSelectMore()) select([...selectionOrder, id]);
      else {
        log.warn('Selection limit reached', { max: USB_MAX_MEDIAS });
        set({ error: `Limite de ${USB_MAX_MEDIAS} mídias atingido` });
        return;
      }
      set({ error: null });
    },

    selectAll() {
      // Replaces the order chosen so far with that of the list, and leaves out what lies beyond
      // the limit.
      select(
        get()
          .medias.slice(0, USB_MAX_MEDIAS)
          .map(({ id }) => id),
      );
      log.info('Selected all medias', { count: get().getSelectedCount() });
    },

    deselectAll() {
      select([]);
      log.info('Deselected all medias');
    },

    canSelectMore: () => get().getSelectedCount() < USB_MAX_MEDIAS,
    getSelectedCount: () => get().selectedMediaIds.length,
  };
}
