import { useEffect, useState } from 'react';

import { useEventCallback } from '../../hooks/useEventCallback';
import { useRemoteKeys } from '../../hooks/useRemoteKeys';
import { Stopwatch } from '../../lib/Stopwatch';

export const IDLE_SECONDS = 60;

/**
 * Takes away what lies over the content when nobody has pressed a key for a minute. Gives the seconds that are left.
 * `subject` is what is shown, or null: something new gets a minute of its own.
 */
export function useIdleCountdown(subject: string | null, onIdle: () => void): number {
  const [remaining, setRemaining] = useState(IDLE_SECONDS);
  const [sinceLastKey] = useState(() => new Stopwatch());
  const handleIdle = useEventCallback(onIdle);
  const onPress = () => {
    sinceLastKey.start();
    setRemaining(IDLE_SECONDS);
    return false;
  };
  useRemoteKeys({ onPress }, subject !== null);
  useEffect(() => {
    if (subject === null) return;
    sinceLastKey.start();
    const ticking = setInterval(() => {
      const left = Math.round(IDLE_SECONDS - sinceLastKey.elapsedMs / 1000);
      if (left > 0) setRemaining(left);
      else handleIdle();
    }, 1000);
    return () => {
      clearInterval(ticking);
      setRemaining(IDLE_SECONDS);
    };
  }, [subject, sinceLastKey, handleIdle]);

  return remaining;
}
