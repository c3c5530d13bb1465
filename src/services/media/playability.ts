/** Whether an item can be shown now, and for how long. All instants are the server's. */
import { DEFAULT_IMAGE_DISPLAY_DURATION } from '../../constants/timingConstants';
import { wallTime } from '../../lib/wallTime';
import { getCurrentTime } from '../serverClock';
import type { Media } from './Media';
import { parseDateCached } from './parseDateCached';

export function isMediaExpired({ expiresAt }: Media, now = getCurrentTime()): boolean {
  // A text that can't be read gives NaN, and no item expires by that.
  return Boolean(expiresAt) && now >= parseDateCached(expiresAt ?? '');
}

export function isMediaInSchedule(media: Media, now = getCurrentTime()): boolean {
  const { scheduleDays, scheduleTz, scheduleStart, scheduleEnd } = media;
  if (scheduleDays?.length && !scheduleDays.includes(weekdayOf(now, scheduleTz))) return false;
  const start = boundOf(scheduleStart);
  const end = boundOf(scheduleEnd);
  // An end before the start leaves out what lies between them.
  if (start !== null && end !== null && end < start) return now < end || now >= start;
  return (start === null || now >= start) && (end === null || now < end);
}

/** False also for an item whose file is known to be missing. */
export function isMediaPlayable(media: Media, now = getCurrentTime()): boolean {
  return (
    media.isActive !== false &&
    Boolean(media.url) &&
    isReady(media) &&
    !isMediaExpired(media, now) &&
    isMediaInSchedule(media, now) &&
    media.isDownloaded !== false
  );
}

/** Whether the server has finished working on it. */
export function isReady({ status }: Media): boolean {
  return !status || status === 'ready';
}

export function isOnDisk({ isDownloaded, localPath }: Media): boolean {
  return isDownloaded === true && Boolean(localPath);
}

export function filterActiveMedia(medias: readonly Media[], now = getCurrentTime()): Media[] {
  return medias.filter((media) => isMediaPlayable(media, now));
}

/** What belongs to the playlist now or later: it is fetched ahead, and kept. */
export function filterPreScheduleValid(medias: readonly Media[], now: number): Media[] {
  return medias.filter(
    (media) => media.isActive === true && Boolean(media.url) && !isMediaExpired(media, now) && isReady(media),
  );
}

/** In seconds; undefined for a video whose length nobody has told. */
export function resolveEffectiveDuration(media: Media): number | undefined {
  return media.type === 'image' ? resolveImageDurationSeconds(media) : positive(media.duration);
}

export function resolveImageDurationSeconds({ displayDuration, duration }: Media): number {
  return positive(displayDuration) ?? positive(duration) ?? DEFAULT_IMAGE_DISPLAY_DURATION;
}

/** Stored lists of earlier versions hold some numbers as texts. */
function positive(value: unknown): number | undefined {
  const number = typeof value === 'string' && value.trim() !== '' ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) && number > 0 ? number : undefined;
}

function boundOf(text: string | null | undefined): number | null {
  const instant = text ? parseDateCached(text) : NaN;
  return Number.isNaN(instant) ? null : instant;
}

/** 0 is Sunday. */
function weekdayOf(instant: number, zone: string | null | undefined): number {
  return (wallTime(instant, zone || 'UTC').weekday + 1) % 7;
}
