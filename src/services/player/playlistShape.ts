import type { Media } from '../media/Media';

export interface PlaylistShape {
  isSingleItem: boolean;
  isSingleVideo: boolean;
  isSingleImage: boolean;
}

export function computePlaylistShape(medias: readonly Media[]): PlaylistShape {
  const only = medias.length === 1 ? medias[0] : undefined;
  return {
    isSingleItem: only !== undefined,
    isSingleVideo: only?.type === 'video',
    isSingleImage: only?.type === 'image',
  };
}
