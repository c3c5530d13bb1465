import { useCallback, useEffect, useRef, useState } from 'react';

import { useEventCallback } from '../../hooks/useEventCallback';
import { computeBackoffDelay } from '../../lib/computeBackoffDelay';

const PAUSE = { baseMs: 1_000, maxMs: 30_000 };

/** Slows a playlist down of which nothing can be shown: its items would follow each other twice a second. */
export function useFailurePause(itemCount: number, showingNumber: number) {
  /** Showings in a row that have failed. */
  const failures = useRef(0);
  const hasFailed = useRef(false);
  const [isNothingShown, setNothingShown] = useState(false);
  const pause = useRef<ReturnType<typeof setTimeout>>(undefined);
  // Another item may be on the screen before the pause is over.
  useEffect(() => () => clearTimeout(pause.current), [showingNumber]);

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
      const attempt = failures.current - itemCount;
      if (attempt <= 0) {
        next();
        return;
      }
      setNothingShown(true);
      clearTimeout(pause.current);
      pause.current = setTimeout(next, computeBackoffDelay({ attempt, ...PAUSE }));
    }),
  };
}
