import { useCallback, useEffect, useState } from 'react';

export interface Turns {
  index: number;
  /** Stays as it is when there is no such place. */
  goTo: (index: number) => void;
  next: () => void;
  previous: () => void;
  isPaused: boolean;
  setPaused: (isPaused: boolean) => void;
}

/** Turns over so many things, one after the other, on a timer that a change of their content doesn't start anew. */
export function useTurns(count: number, intervalMs: number, enabled: boolean): Turns {
  const [wanted, setWanted] = useState(0);
  const [isPaused, setPaused] = useState(false);
  // There are fewer than before.
  if (wanted > 0 && wanted >= count) setWanted(0);
  const step = useCallback(
    (by: number) => setWanted((now) => (count > 0 ? (now + by + count) % count : 0)),
    [count],
  );

  const isTurning = enabled && !isPaused && count > 1;
  useEffect(() => {
    if (!isTurning) return undefined;
    const timer = setInterval(() => step(1), intervalMs);
    return () => clearInterval(timer);
  }, [isTurning, intervalMs, step]);

  return {
    index: wanted < count ? wanted : 0,
    goTo: useCallback((index) => setWanted((now) => (index >= 0 && index < count ? index : now)), [count]),
    next: useCallback(() => step(1), [step]),
    previous: useCallback(() => step(-1), [step]),
    isPaused,
    setPaused,
  };
}
