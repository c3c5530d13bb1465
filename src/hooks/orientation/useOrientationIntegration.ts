import { useOrientationStore } from '../../stores/orientationStore';
import { selectAuthenticated, selectConnected, useCurrentMedia, useTVStore } from '../../stores/tv/tvStore';

/** How the picture is turned, with what turns it, and what it shows to whom. */
export function useOrientationIntegration() {
  const orientation = useOrientationStore();
  return {
    ...orientation,
    isChangingOrientation: orientation.phase === 'changing',
    currentMedia: useCurrentMedia(),
    wsConnected: useTVStore(selectConnected),
    wsAuthenticated: useTVStore(selectAuthenticated),
  };
}
