/*
 * Measures how long the current showing has lasted and calls `onStall` when that is too long. A
 * stopwatch in a ref starts anew with each change of the store's refresh nonce, each start of the
 * checking effect and each stall, and an interval compares it with a threshold. Callers can also
 * restart it through the returned `resetTimer`.
 */
import { useCallback, useEffect, useRef } from 'react';

import { Stopwatch } from '../../lib/Stopwatch';
import { getLogger } from '../../services/logging/getLogger';
import { selectPlaybackRefreshNonce, useTVStore } from '../../stores/tv/tvStore';
import { useLatest } from '../useLatest';

const log = getLogger('media-stall-watchdog');

const CHECK_MS = 10_000;
const MOST_TIMES_ITS_DURATION = 1.5;

interface StallWatchdogOptions {
  currentMediaId: string | undefined;
  /** In seconds. */
  currentMediaDuration: number | undefined;
  onStall: () => void;
  enabled: boolean;
  maxStallMs?: number;
}

/** Pushes the playlist on when an item stays much longer than it should, whatever keeps it there. */
export function useMediaStallWatchdog({
  currentMediaId,
  currentMediaDuration = 0,
  onStall,
  enabled,
  maxStallMs = 45_000,
}: StallWatchdogOptions): { resetTimer: () => void } {
  const sinceChange = useRef<Stopwatch | null>(null);
  // Read through a ref, so that a new callback or id doesn't restart the interval and the measure
  // with it.
  const latest = useLatest({ currentMediaId, onStall });

  const resetTimer = useCallback(() => {
    sinceChange.current ??= new Stopwatch();
    sinceChange.current.start();
  }, []);
  const showingNumber = useTVStore(selectPlaybackRefreshNonce);
  useEffect(resetTimer, [resetTimer, showingNumber]);

  useEffect(() => {
    if (!enabled) return undefined;
    // While it was off, nothing had to change.
    resetTimer();
    // A duration can only raise the limit above `maxStallMs`: 40 s gives 60 000 ms, while 20 s
    // would give 30 000 and so stays at the default 45 000.
    const thresholdMs = Math.max(currentMediaDuration * MOST_TIMES_ITS_DURATION * 1000, maxStallMs);
    const timer = setInterval(() => {
      const elapsedMs = sinceChange.current?.elapsedMs ?? 0;
      if (elapsedMs <= thresholdMs) return;
      const seconds = (ms: number) => Math.round(ms / 1000);
      log.warn(
        `Media stuck for ${seconds(elapsedMs)}s (threshold: ${seconds(thresholdMs)}s) — forcing advance`,
        { mediaId: latest.current.currentMediaId, elapsedMs, thresholdMs, currentMediaDuration, maxStallMs },
      );
      // Restarted before the callback, so that if the item stays, the next call comes after
      // another whole threshold and not at the next check.
      resetTimer();
      latest.current.onStall();
    }, CHECK_MS);
    return () => clearInterval(timer);
  }, [enabled, currentMediaDuration, maxStallMs, latest, resetTimer]);

  return { resetTimer };
}
