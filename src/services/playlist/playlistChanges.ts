/** What a new list from the server means for the one that plays. */
import { indexById, withFileOf, withoutFile } from '../media/downloadState';
import type { Media } from '../media/Media';
import { isMediaExpired, isMediaInSchedule, isOnDisk, resolveEffectiveDuration } from '../media/playability';
import { parseDateCached } from '../media/parseDateCached';

/**
 * The items as they are to be played. One that has changed goes on with the file that the screen has for it, until the
 * cache has replaced that.
 */
export function processIncomingMedias(incoming: readonly Media[], previous: readonly Media[]): Media[] {
  const known = indexById(previous);
  return incoming.map((media) => {
    const duration = resolveEffectiveDuration(media);
    const played = duration === undefined ? media : { ...media, duration };
    const before = known.get(media.id);
    if (before && isOnDisk(before)) return withFileOf(played, before);
    return isOnDisk(media) ? played : withoutFile(played);
  });
}

/**
 * What may go on playing while the files of a new playlist are still on their way: all that is still in its schedule,
 * and for a moment what has just left it.
 */
export function computeGraceFallback(previous: readonly Media[], now: number, graceMs: number): Media[] {
  return previous.filter(
    (media) =>
      isOnDisk(media) &&
      !isMediaExpired(media, now) &&
      (isMediaInSchedule(media, now) || isMediaInSchedule(media, now - graceMs)),
  );
}

/** What isn't on the disk, and is to be played now or soon. */
export function selectMediaToPredownload(medias: readonly Media[], now: number, windowMs: number): Media[] {
  return medias.filter((media) => {
    if (isOnDisk(media)) return false;
    const startsIn = media.scheduleStart ? parseDateCached(media.scheduleStart) - now : NaN;
    if (startsIn > 0 && startsIn <= windowMs) return true;
    return isMediaInSchedule(media, now) && !isMediaExpired(media, now);
  });
}
