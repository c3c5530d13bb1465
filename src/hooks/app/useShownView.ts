/*
 * Computes the view afresh from the TV store's state at each read, and reads again whenever that
 * store or one of VIEW_STORES changes.
 */
import { useSyncExternalStore } from 'react';

import { type View, viewOf, VIEW_STORES } from '../../stores/shownView';
import { useTVStore } from '../../stores/tv/tvStore';

/** The view that the screen shows now. */
export const useShownView = (): View => useSyncExternalStore(follow, read);

const read = () => viewOf(useTVStore.getState());

function follow(listener: () => void): () => void {
  const leave = [useTVStore, ...VIEW_STORES].map((store) => store.subscribe(listener));
  return () => leave.forEach((each) => each());
}
