import { useRef, useState } from 'react';

import { Stopwatch } from '../../lib/Stopwatch';

/** A decoder that dies, or a stick that is shaken, is back by then. */
const PATIENCE_MS = 10_000;

/** Calls back when every item of a list has had its turn, one after the other, and nothing was to be seen. */
export function useFruitlessRound(itemCount: number, onFruitless: () => void) {
  const hasShown = useRef(false);
  const fruitless = useRef(0);
  const [sinceShown] = useState(() => {
    const stopwatch = new Stopwatch();
    stopwatch.start();
    return stopwatch;
  });
  return {
    onProgress() {
      hasShown.current = true;
    },
    onTurnOver() {
      fruitless.current = hasShown.current ? 0 : fruitless.current + 1;
      if (hasShown.current) sinceShown.start();
      hasShown.current = false;
      if (fruitless.current < itemCount || sinceShown.isWithin(PATIENCE_MS)) return;
      fruitless.current = 0;
      onFruitless();
    },
  };
}
