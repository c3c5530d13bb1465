/** Keeps the seconds that are reported for a showing plausible, and tells a full showing from a short one. */
import type { Media } from '../media/Media';
import { resolveEffectiveDuration, resolveImageDurationSeconds } from '../media/playability';

/** In seconds. */
export const MAX_VIEW_TIME_SEC = 21_600;
export const MIN_MEANINGFUL_VIEW_SEC = 1;

const MOST_TIMES_ITS_DURATION = 2;
const FULL_SHARE = 0.9;
const NOTICEABLE_GAP_SEC = 2;

export type PlaybackShortfall = 'not_displayed' | 'incomplete' | 'underrun' | 'ok';

/** A device that slept, or a clock that was set, gives times that nobody can have watched. */
export function clampViewTime(seconds: number, media?: Media): { value: number; clamped: boolean } {
  if (!Number.isFinite(seconds) || seconds < 0) return { value: 0, clamped: true };
  const duration = media && resolveEffectiveDuration(media);
  const cap = Math.min(duration ? duration * MOST_TIMES_ITS_DURATION : Infinity, MAX_VIEW_TIME_SEC);
  return { value: Math.floor(Math.min(seconds, cap)), clamped: seconds > cap };
}

export function classifyPlaybackShortfall(seconds: number, media?: Media): PlaybackShortfall {
  if (!Number.isFinite(seconds) || seconds < MIN_MEANINGFUL_VIEW_SEC) return 'not_displayed';
  const duration = media && resolveEffectiveDuration(media);
  if (!duration) return 'ok';
  if (seconds >= duration * FULL_SHARE || duration - seconds < NOTICEABLE_GAP_SEC) return 'ok';
  return media.type === 'video' ? 'incomplete' : 'underrun';
}

/** Such as "cut_short:42%". */
export function describeShortfall(status: string, seconds: number, media?: Media): string {
  const label = status === 'error' ? 'error' : 'cut_short';
  const duration = media && resolveEffectiveDuration(media);
  return duration ? `${label}:${Math.round((seconds / duration) * 100)}%` : label;
}

const USUAL_VIDEO_SEC = 30;

/** Whether a showing that nobody cut short on purpose counts as a full one. */
export function wasMediaCompleted(media: Media | undefined, seconds: number): boolean {
  switch (media?.type) {
    case 'image':
      return seconds >= 0.8 * resolveImageDurationSeconds(media);
    case 'video': {
      const duration = media.duration || USUAL_VIDEO_SEC;
      return seconds / duration >= FULL_SHARE || duration - seconds <= NOTICEABLE_GAP_SEC;
    }
    case 'text':
    case undefined:
      return false;
  }
}
