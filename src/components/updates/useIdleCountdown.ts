import { useEffect, useState } from 'react';

import { useEventCallback } from '../../hooks/useEventCallback';
import { Stopwatch } from '../../lib/Stopwatch';
import { device } from '../../platform';

export const IDLE_SECONDS = 60;

/**
 * Takes away what lies over the content when nobody has pressed a key for a minute. Gives the seconds that are left.
 * `subject` is what is shown, or null: something new gets a minute of its own.
 */
export function useIdleCountdown(subject: string | null, onIdle: () => void): number {
  const [remaining, setRemaining] = useState(IDLE_SECONDS);
  const handleIdle = useEventCallback(onIdle);

  useEffect(() => {
    if (subject === null) return;
    const sinceLastKey = new Stopwatch();
    const begin = () => {
      sinceLastKey.start();
      setRemaining(IDLE_SECONDS);
    };
    sinceLastKey.start();
    const stopListening = device.nativeServices.on('onTVKeyEvent', begin);
    const ticking = setInterval(() => {
      const left = Math.round(IDLE_SECONDS - sinceLastKey.elapsedMs / 1000);
      if (left > 0) setRemaining(left);
      else handleIdle();
    }, 1000);
    return () => {
      clearInterval(ticking);
      stopListening();
      setRemaining(IDLE_SECONDS);
    };
  }, [subject, handleIdle]);

  return remaining;
}
