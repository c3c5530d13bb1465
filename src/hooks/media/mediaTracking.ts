import { MediaTracking } from '../../services/proofOfPlay/MediaTracking';
import { useTVStore } from '../../stores/tv/tvStore';

/** The proof of play of the playlist that the store holds. */
export const mediaTracking = new MediaTracking(() => useTVStore.getState().medias);
