import { useRef } from 'react';

/** Calls back when every item of a list has had its turn, one after the other, and nothing was to be seen. */
export function useFruitlessRound(itemCount: number, onFruitless: () => void) {
  const hasShown = useRef(false);
  const fruitless = useRef(0);
  return {
    onProgress() {
      hasShown.current = true;
    },
    onTurnOver() {
      fruitless.current = hasShown.current ? 0 : fruitless.current + 1;
      hasShown.current = false;
      if (fruitless.current < itemCount) return;
      fruitless.current = 0;
      onFruitless();
    },
  };
}
