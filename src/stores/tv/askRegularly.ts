import { screen } from '../../services/screen';
import { useTVStore } from './tvStore';

const INTERVAL_MS = 5 * 60_000;
/** After an outage thousands of screens return within seconds. */
const SPREAD_MS = 30_000;

/**
 * Nobody tells a screen what has changed while it was away, so it asks: soon after each connection on which the server
 * knows it, and every few minutes. Returns the way to stop.
 */
export function askRegularly(ask: () => void): () => void {
  let timer: ReturnType<typeof setTimeout>;
  const askAfter = (waitMs: number) => {
    clearTimeout(timer);
    timer = setTimeout(() => {
      askAfter(INTERVAL_MS);
      ask();
    }, waitMs);
  };
  askAfter(INTERVAL_MS);
  const stopFollowing = useTVStore.subscribe(
    () => screen.canReport,
    (isKnown) => {
      if (isKnown) askAfter(Math.random() * SPREAD_MS);
    },
  );
  return () => {
    clearTimeout(timer);
    stopFollowing();
  };
}
