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
  const isAtItsEnd = durationSec > 0 && currentTimeSec >= durationSec - END_TOLERANCE_SEC;
  return isAtItsEnd || elapsedSinceStartMs >= MIN_PLAYBACK_MS;
}

/** With the facts that decided. */
export function evaluateVideoCompletion(
  { position, duration }: Pick<VideoPlayer, 'position' | 'duration'>,
  elapsedSinceStartMs: number,
) {
  const facts = { currentTimeSec: position, durationSec: duration, elapsedSinceStartMs };
  return { ...facts, isReal: isRealVideoCompletion(facts) };
}
