import { useCallback, useEffect, useRef, useState } from 'react';

import { useEventCallback } from '../../hooks/useEventCallback';
import { computeBackoffDelay } from '../../lib/computeBackoffDelay';

const PAUSE = { baseMs: 1_000, maxMs: 30_000 };

/** Slows a playlist down of which nothing can be shown: its items would follow each other twice a second. */
export function useFailurePause(itemCount: number, sessionKey: string) {
  const failures = useRef(0);
  const [isNothingShown, setNothingShown] = useState(false);
  const pause = useRef<ReturnType<typeof setTimeout>>(undefined);
  // Another item may be on the screen before the pause is over.
  useEffect(() => () => clearTimeout(pause.current), [sessionKey]);

  return {
    /** Every item has failed. */
    isNothingShown,
    onFailure: useCallback(() => void (failures.current += 1), []),
    onPicture: useCallback(() => {
      failures.current = 0;
      setNothingShown(false);
    }, []),
    pauseBefore: useEventCallback((next: () => void) => {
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
