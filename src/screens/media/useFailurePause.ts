import { useCallback, useEffect, useRef, useState } from 'react';

import { useEventCallback } from '../../hooks/useEventCallback';
import { computeBackoffDelay } from '../../lib/computeBackoffDelay';
import { Stopwatch } from '../../lib/Stopwatch';
import { fileKey } from '../../services/media/downloadState';
import type { Media } from '../../services/media/Media';

const PAUSE = { baseMs: 1_000, maxMs: 30_000 };

interface Pause {
  timer: ReturnType<typeof setTimeout>;
  next: () => void;
}

/** Slows a playlist down of which nothing can be shown: its items would follow each other twice a second. */
export function useFailurePause(playList: readonly Media[], showingNumber: number) {
  /** Showings in a row that have failed. */
  const failures = useRef(0);
  const hasFailed = useRef(false);
  const [isNothingShown, setNothingShown] = useState(false);
  const pause = useRef<Pause>(undefined);
  const endPause = useCallback(() => {
    const { timer, next } = pause.current ?? {};
    clearTimeout(timer);
    pause.current = undefined;
    return next;
  }, []);
  const [sinceStart] = useState(() => new Stopwatch());
  useEffect(() => {
    sinceStart.start();
    // Another item may be on the screen before the pause is over.
    return () => void endPause();
  }, [showingNumber, sinceStart, endPause]);

  const known = useRef<ReadonlySet<string>>(new Set());
  useEffect(() => {
    const files = new Set(playList.map((media) => `${media.id} ${fileKey(media)}`));
    const hasNew = [...files].some((file) => !known.current.has(file));
    known.current = files;
    if (!hasNew) return;
    // It may be a good one, and each has its turn at once.
    failures.current = 0;
    endPause()?.();
  }, [playList, endPause]);

  return {
    /** Every item has failed. */
    isNothingShown,
    onFailure: useCallback(() => {
      hasFailed.current = true;
    }, []),
    onPicture: useCallback(() => setNothingShown(false), []),
    /** At the end of a showing. */
    pauseBefore: useEventCallback((next: () => void) => {
      // One that was on the screen already tells of no new picture: what ends well was seen.
      failures.current = hasFailed.current ? failures.current + 1 : 0;
      hasFailed.current = false;
      const attempt = failures.current - playList.length;
      if (attempt <= 0) {
        next();
        return;
      }
      setNothingShown(true);
      endPause();
      // What has tried for long needs no rest.
      const waitMs = computeBackoffDelay({ attempt, ...PAUSE }) - sinceStart.elapsedMs;
      pause.current = { next, timer: setTimeout(() => endPause()?.(), waitMs) };
    }),
  };
}
