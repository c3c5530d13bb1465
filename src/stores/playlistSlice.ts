/** The part of a store that plays through what a source holds. */
import { errorText } from '../lib/errorText';
import { getLogger } from '../services/logging/getLogger';
import type { MediaKind } from '../services/media/formats';

const log = getLogger('playlist-slice');

export interface MediaSourceItem {
  id: string;
  uri: string;
  type: MediaKind;
  label: string;
}

export interface MediaSource {
  readonly id: string;
  isAvailable(): Promise<boolean>;
  list(): Promise<MediaSourceItem[]>;
  /** True when the item is gone. */
  remove?(id: string): Promise<boolean>;
}

export interface PlaylistSliceState {
  items: readonly MediaSourceItem[];
  currentIndex: number;
  isPlaying: boolean;
  isLoading: boolean;
  /** True once the source has been read, or couldn't be. */
  hydrated: boolean;
}

export interface PlaylistSlice extends PlaylistSliceState {
  /** Reads the source again. What it held stays when that fails. */
  refresh(): Promise<void>;
  /** Always from the beginning. */
  play(): void;
  stop(): void;
  next(): void;
  previous(): void;
}

export const INITIAL_PLAYLIST_STATE: PlaylistSliceState = {
  items: [],
  currentIndex: 0,
  isPlaying: false,
  isLoading: false,
  hydrated: false,
};

export function createPlaylistSlice(
  source: MediaSource,
  set: (change: Partial<PlaylistSliceState>) => void,
  get: () => PlaylistSliceState,
): PlaylistSlice {
  const moveBy = (step: number) => {
    const { items, currentIndex } = get();
    if (items.length > 0) set({ currentIndex: (currentIndex + step + items.length) % items.length });
  };
  return {
    ...INITIAL_PLAYLIST_STATE,

    async refresh() {
      set({ isLoading: true });
      try {
        const items = await source.list();
        const { currentIndex, isPlaying } = get();
        set({
          items,
          currentIndex: clampIndex(currentIndex, items.length),
          isPlaying: isPlaying && items.length > 0,
          isLoading: false,
          hydrated: true,
        });
        log.info('Playlist atualizada', { source: source.id, count: items.length });
      } catch (error) {
        log.error('Falha ao atualizar playlist', { source: source.id, error: errorText(error) });
        set({ isLoading: false, hydrated: true });
      }
    },

    play() {
      if (get().items.length > 0) set({ isPlaying: true, currentIndex: 0 });
      else log.warn('play() ignorado: playlist vazia', { source: source.id });
    },

    stop: () => set({ isPlaying: false }),
    next: () => moveBy(1),
    previous: () => moveBy(-1),
  };
}

export const clampIndex = (index: number, count: number): number => Math.max(0, Math.min(index, count - 1));

/** What goes at or before the current item moves it back by one. `removed` is -1 for what wasn't in the list. */
export function indexAfterRemoval(removed: number, current: number, newCount: number): number {
  const isBefore = removed !== -1 && removed <= current;
  return clampIndex(isBefore ? current - 1 : current, newCount);
}
