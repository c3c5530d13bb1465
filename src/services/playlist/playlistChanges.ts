/** What a new list from the server means for the one that plays. */
import { fileKey, indexById, preserveDownloadState, withoutFile } from '../media/downloadState';
import type { Media } from '../media/Media';
import { isMediaExpired, isMediaInSchedule, isOnDisk, resolveEffectiveDuration } from '../media/playability';
import { parseDateCached } from '../media/parseDateCached';
import { computeMediaSignature } from '../media/signatures';

/** The items as they are to be played. `previous` are lists of before, the newest first. */
export function processIncomingMedias(
  incoming: readonly Media[],
  ...previous: readonly (readonly Media[])[]
): Media[] {
  const played = incoming.map((media) => {
    const duration = resolveEffectiveDuration(media);
    return duration === undefined ? media : { ...media, duration };
  });
  return preserveDownloadStateForList(played, ...previous);
}

/**
 * Each item with the file that the first list that knows the item has for it, also when its address has changed since:
 * the old file plays until the cache has replaced it.
 */
export function preserveDownloadStateForList(
  medias: readonly Media[],
  ...sources: readonly (readonly Media[])[]
): Media[] {
  const known = sources.map(indexById);
  return medias.map((media) => {
    const before = known.find((list) => list.has(media.id))?.get(media.id);
    if (before && isOnDisk(before)) return preserveDownloadState(media, before);
    return isOnDisk(media) ? media : withoutFile(media);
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

/**
 * `after`, with the very items of `before` wherever nothing has changed that anybody could see or that decides when an
 * item plays. `before` itself when that is all of them. An address that is signed anew changes nothing.
 */
export function withUnchanged(before: readonly Media[], after: readonly Media[]): readonly Media[] {
  const known = indexById(before);
  const merged = after.map((media, index) => {
    // A copy is compared with the one in its place.
    const former = before[index]?.id === media.id ? before[index] : known.get(media.id);
    return former && (former === media || playsAs(former) === playsAs(media)) ? former : media;
  });
  const isSame = merged.length === before.length && merged.every((media, index) => media === before[index]);
  return isSame ? before : merged;
}

export const materiallyDifferent = (a: readonly Media[], b: readonly Media[]): boolean =>
  withUnchanged(a, b) !== a;

function playsAs(media: Media): string {
  const { type, duration, isActive, expiresAt, scheduleDays, scheduleTz } = media;
  const { isDownloaded, downloadSourceUrl, downloadVersion } = media;
  const when = [isActive, expiresAt, scheduleDays, scheduleTz];
  const file = [isDownloaded, fileKey(media), downloadSourceUrl, downloadVersion];
  return [computeMediaSignature([media]), type, duration, ...when, ...file].join('|');
}

/**
 * Where the screen goes on in a changed list: at the item that it shows, wherever that has moved. Of several copies it
 * is the nearest one, and the later of two that are equally near.
 */
export function resolveCurrentMediaIndex({
  medias,
  previousIndex,
  anchorId,
}: {
  medias: readonly Media[];
  previousIndex: number;
  anchorId?: string | null | undefined;
}): number {
  const distance = (index: number) => Math.abs(index - previousIndex);
  let nearest = -1;
  for (const [index, { id }] of medias.entries()) {
    if (id === anchorId && (nearest < 0 || distance(index) <= distance(nearest))) nearest = index;
  }
  return nearest >= 0 ? nearest : clampMediaIndex(medias.length, previousIndex);
}

export function clampMediaIndex(length: number, index: number): number {
  if (length <= 0) return 0;
  return Math.min(Math.max(Number.isFinite(index) ? index : 0, 0), length - 1);
}
