import { useLocalModeStore } from '../../stores/localModeStore';
import { selectLocalIsPlaying, useLocalPlaylistStore } from '../../stores/localPlaylistStore';
import { type View, viewOf } from '../../stores/shownView';
import { useTVStore } from '../../stores/tv/tvStore';
import { selectIsPlaylistActive, useUSBPlaylistStore } from '../../stores/usbPlaylistStore';

/** The view that the screen shows now. */
export function useShownView(): View {
  // The view also follows what phones and sticks play, and the choice of the mode, which have stores of their own.
  useLocalModeStore();
  useLocalPlaylistStore(selectLocalIsPlaying);
  useUSBPlaylistStore(selectIsPlaylistActive);
  return useTVStore(viewOf);
}
