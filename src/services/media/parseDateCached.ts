import { BoundedMap } from '../../lib/BoundedMap';

const instants = new BoundedMap<number>(500);

/** The instant of an ISO 8601 text, or NaN. The same few texts are read over and over: at each step, for each item. */
export function parseDateCached(text: string): number {
  const instant = instants.get(text) ?? Date.parse(text);
  // A known one too, so that what is in use stays.
  instants.set(text, instant);
  return instant;
}
