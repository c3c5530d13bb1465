import { useEffect } from 'react';

import { versionedAddress } from '../../platform/views';
import { fileKey } from '../../services/media/downloadState';
import type { Media } from '../../services/media/Media';
import { isOnDisk } from '../../services/media/playability';
import { openingPicture } from '../../services/player/OpeningPicture';
import { getNextScheduleChange } from '../../services/playlist/ScheduleChecker';

const DAYS_OF_WEEK = 7;

/** Lets the next start begin with what the screen shows: null when that is no playlist, undefined as long as nobody knows. */
export function useOpeningPicture(media: Media | null | undefined): void {
  useEffect(() => {
    if (media !== undefined) openingPicture.remember(media && pictureOf(media));
  }, [media]);
}

function pictureOf(media: Media): { file: string; leftMs: number | null } | null {
  const { type, localPath, scheduleDays } = media;
  // The next start may be on a day on which it isn't to be seen.
  const isForSomeDays = scheduleDays?.length && scheduleDays.length < DAYS_OF_WEEK;
  if (type !== 'image' || !localPath || !isOnDisk(media) || isForSomeDays) return null;
  // As the player draws it: then it is still decoded, and no former picture of that name.
  const file = versionedAddress(localPath, fileKey(media));
  return { file, leftMs: getNextScheduleChange([media]) };
}
