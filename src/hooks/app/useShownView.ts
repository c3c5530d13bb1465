import { useLocalModeStore } from '../../stores/localModeStore';
import { type View, viewOf } from '../../stores/shownView';
import { useTVStore } from '../../stores/tv/tvStore';

/** The view that the screen shows now. */
export function useShownView(): View {
  // The view also follows the choice between an account and a phone, which has a store of its own.
  useLocalModeStore();
  return useTVStore(viewOf);
}
