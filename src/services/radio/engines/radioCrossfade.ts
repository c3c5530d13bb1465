/** How one track takes over from another without a silence between them. */
import { Stopwatch } from '../../../lib/Stopwatch';
import { pause } from '../../pause';
import type { Track } from './Track';

const FADE_OUT_MS = 400;
const PLAYING_CONFIRM_TIMEOUT_MS = 1500;
const PLAYING_POLL_MS = 50;

/** Never rejects. */
export async function crossfadeTracks(
  previous: readonly Track[],
  next: Track,
  crossfadeMs: number,
): Promise<void> {
  const retireAll = (fadeMs: number) => Promise.all(previous.map((track) => retirePrevious(track, fadeMs)));
  if (previous.length > 0) {
    const isPlaying = await awaitPlaying(next);
    // Refused: what sounds goes on until another track comes.
    if (next.isOver) return;
    if (!isPlaying) await retireAll(FADE_OUT_MS);
  }
  await Promise.all([next.fadeTo(1, crossfadeMs), retireAll(crossfadeMs)]);
}

export async function retirePrevious(previous: Track, fadeMs = FADE_OUT_MS): Promise<void> {
  // One that has ended has nothing to fade.
  if (previous.isPlaying) await previous.fadeTo(0, fadeMs);
  previous.release();
}

/** Whether the player has confirmed that it plays. */
export async function awaitPlaying(next: Pick<Track, 'isPlaying' | 'isOver'>): Promise<boolean> {
  const waiting = new Stopwatch();
  waiting.start();
  while (!next.isPlaying && !next.isOver && waiting.isWithin(PLAYING_CONFIRM_TIMEOUT_MS)) {
    await pause(PLAYING_POLL_MS);
  }
  return next.isPlaying;
}
