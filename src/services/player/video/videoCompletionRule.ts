import type { VideoPlayer } from '../../../platform';

export const END_TOLERANCE_SEC = 1.5;
export const MIN_PLAYBACK_MS = 1000;

/** Some players report an end that was none, right after the start: it must not skip the video. */
export function isRealVideoCompletion({
  currentTimeSec,
  durationSec,
  elapsedSinceStartMs,
}: {
  currentTimeSec: number;
  durationSec: number;
  elapsedSinceStartMs: number;
}): boolean {
  const isOver = isAtItsEnd({ position: currentTimeSec, duration: durationSec });
  return isOver || elapsedSinceStartMs >= MIN_PLAYBACK_MS;
}

export function isAtItsEnd({ position, duration }: Pick<VideoPlayer, 'position' | 'duration'>): boolean {
  return duration > 0 && position >= duration - END_TOLERANCE_SEC;
}

/** With the facts that decided. */
export function evaluateVideoCompletion(
  { position, duration }: Pick<VideoPlayer, 'position' | 'duration'>,
  elapsedSinceStartMs: number,
) {
  const facts = { currentTimeSec: position, durationSec: duration, elapsedSinceStartMs };
  return { ...facts, isReal: isRealVideoCompletion(facts) };
}
