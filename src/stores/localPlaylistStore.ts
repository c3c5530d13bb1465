/** What phones have sent, newest first, and where its playback stands. Only the folder behind it is kept. */
import { create } from 'zustand';

import { deleteLocalMedia, listLocalMedia, toFileUri } from '../services/localUpload/mediaPersister';
import { getLogger } from '../services/logging/getLogger';
import {
  IMAGE_DURATION_SECONDS,
  isPlaylistFull,
  remainingMediaSlots,
  resolveMediaKind,
} from '../services/media/localMediaLimits';
import type { Media } from '../services/media/Media';
import {
  createPlaylistSlice,
  indexAfterRemoval,
  type MediaSource,
  type MediaSourceItem,
  type PlaylistSlice,
} from './playlistSlice';

const log = getLogger('local-playlist-store');
const sourceLog = getLogger('internal-media-source');

export type { MediaSourceItem } from './playlistSlice';

export interface LocalPlaylistStore extends PlaylistSlice {
  /** True when the file is gone, and the item with it. */
  remove(id: string): Promise<boolean>;
  isFull(): boolean;
  remainingSlots(): number;
}

/** In seconds. */
export const LOCAL_IMAGE_DURATION_SECONDS = IMAGE_DURATION_SECONDS;

export const createInternalMediaSource = (): MediaSource => ({
  id: 'internal',
  isAvailable: async () => true,
  async list() {
    const files = await listLocalMedia();
    return files.map(({ fileName, uri }) => ({
      id: fileName,
      uri: toFileUri(uri),
      type: resolveMediaKind(fileName) ?? 'image',
      label: fileName,
    }));
  },
  async remove(id) {
    const isGone = await deleteLocalMedia(id);
    if (!isGone) sourceLog.warn('Falha ao remover mídia interna', { id });
    return isGone;
  },
});

const source = createInternalMediaSource();

export const useLocalPlaylistStore = create<LocalPlaylistStore>()((set, get) => ({
  ...createPlaylistSlice(source, set, get),

  async remove(id) {
    const isGone = (await source.remove?.(id)) ?? false;
    if (!isGone) return false;
    const { items, currentIndex, isPlaying } = get();
    const position = items.findIndex((item) => item.id === id);
    const left = items.filter((item) => item.id !== id);
    set({
      items: left,
      currentIndex: indexAfterRemoval(position, currentIndex, left.length),
      isPlaying: isPlaying && left.length > 0,
    });
    log.info('Mídia local removida', { id });
    return true;
  },

  isFull: () => isPlaylistFull(get().items.length),
  remainingSlots: () => remainingMediaSlots(get().items.length),
}));

export const selectLocalItems = (state: LocalPlaylistStore) => state.items;
export const selectLocalCurrentIndex = (state: LocalPlaylistStore) => state.currentIndex;
export const selectLocalIsPlaying = (state: LocalPlaylistStore) => state.isPlaying;
export const selectLocalIsLoading = (state: LocalPlaylistStore) => state.isLoading;
export const selectLocalHydrated = (state: LocalPlaylistStore) => state.hydrated;
export const selectLocalCurrentMedia = (state: LocalPlaylistStore): MediaSourceItem | null =>
  state.items[state.currentIndex] ?? null;
export const selectLocalIsFull = (state: LocalPlaylistStore) => isPlaylistFull(state.items.length);
export const selectLocalRemainingSlots = (state: LocalPlaylistStore) =>
  remainingMediaSlots(state.items.length);
export const selectLocalRefresh = (state: LocalPlaylistStore) => state.refresh;
export const selectLocalPlay = (state: LocalPlaylistStore) => state.play;
export const selectLocalStop = (state: LocalPlaylistStore) => state.stop;
export const selectLocalNext = (state: LocalPlaylistStore) => state.next;
export const selectLocalPrevious = (state: LocalPlaylistStore) => state.previous;
export const selectLocalRemove = (state: LocalPlaylistStore) => state.remove;

/** As the account's player knows a media whose file is there. */
export const toCachedMedia = ({ id, uri, type, label }: MediaSourceItem): Media => ({
  id,
  type,
  title: label || id,
  localPath: uri,
  url: uri,
  isDownloaded: true,
  downloadProgress: 100,
  downloadInProgress: false,
  isActive: true,
  scheduleStart: null,
  scheduleEnd: null,
  ...(type === 'image' && { displayDuration: LOCAL_IMAGE_DURATION_SECONDS }),
});

export const toCachedMediaList = (items: readonly MediaSourceItem[]): Media[] => items.map(toCachedMedia);
