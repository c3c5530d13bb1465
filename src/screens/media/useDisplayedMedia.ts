import { useMemo, useState } from 'react';

import type { Media } from '../../services/media/Media';

export interface DisplayedMedia {
  playList: readonly Media[];
  displayed: Media | null;
  /** There was something to play, and now there isn't. */
  isEmptied: boolean;
}

/** What the screen shows of the store's playlist. */
export function useDisplayedMedia(medias: readonly Media[], currentMedia: Media | null): DisplayedMedia {
  const [hadItems, setHadItems] = useState(false);
  const playList = useMemo(() => medias.filter(({ isActive }) => isActive === true), [medias]);
  const hasItems = playList.length > 0;
  if (hasItems && !hadItems) setHadItems(true);
  return {
    playList,
    displayed: hasItems ? (currentMedia ?? playList[0] ?? null) : null,
    isEmptied: hadItems && !hasItems,
  };
}
