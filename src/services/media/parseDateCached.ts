const MOST_REMEMBERED = 500;

/** The order of insertion tells which text was used last. */
const instants = new Map<string, number>();

/** The instant of an ISO 8601 text, or NaN. The same few texts are read over and over: at each step, for each item. */
export function parseDateCached(text: string): number {
  const known = instants.get(text);
  const instant = known ?? Date.parse(text);
  if (known !== undefined) instants.delete(text);
  else if (instants.size >= MOST_REMEMBERED) {
    const [oldest] = instants.keys();
    if (oldest !== undefined) instants.delete(oldest);
  }
  instants.set(text, instant);
  return instant;
}
