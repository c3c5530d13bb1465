import { addressed, samplePlaylist, type Playlist } from '../simulator/service/media/playlists';

/** Each kind of change once: between films, between pictures, and from each to the other. */
const EVERY_CHANGE = [1, 2, 4, 3, 5];

/** Items of the sample playlist by their numbers, in that order, with pictures that don't last long. */
export function shortPlaylist(imageSeconds: number, numbers = EVERY_CHANGE): Playlist {
  const samples = new Map(samplePlaylist().map((item) => [item.id, item]));
  return numbers.flatMap((number, order) => {
    const item = samples.get(`amostra-${number}`);
    if (!item) return [];
    return { ...item, order, ...(item.type === 'image' && { displayDuration: imageSeconds }) };
  });
}

export const fileOf = (url: string) => addressed(new URL(url)).name;
