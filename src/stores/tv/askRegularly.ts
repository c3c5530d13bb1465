import { screen } from '../../services/screen';
import { useTVStore } from './tvStore';

const INTERVAL_MS = 5 * 60_000;

/**
 * Nobody tells a screen what has changed while it was away, so it asks: at each connection on which the server knows
 * it, and every few minutes. Returns the way to stop.
 */
export function askRegularly(ask: () => void): () => void {
  const timer = setInterval(ask, INTERVAL_MS);
  const stopFollowing = useTVStore.subscribe(
    () => screen.canReport,
    (isKnown) => {
      if (isKnown) ask();
    },
  );
  return () => {
    clearInterval(timer);
    stopFollowing();
  };
}
