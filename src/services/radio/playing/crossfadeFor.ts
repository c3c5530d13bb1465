const QUIET_DB = -30;
const LOUD_DB = -6;
const SHORTEST_MS = 300;
const LONGEST_MS = 1500;

/** How long a track takes over from another, by the sound levels where they meet: the louder, the longer. */
export function crossfadeFor(energyEnd: readonly number[], energyStart: readonly number[]): number {
  const level = Math.max(energyEnd.at(-1) ?? QUIET_DB, energyStart[0] ?? QUIET_DB);
  const limited = Math.min(Math.max(level, QUIET_DB), LOUD_DB);
  const share = (limited - QUIET_DB) / (LOUD_DB - QUIET_DB);
  return Math.round(SHORTEST_MS + share * (LONGEST_MS - SHORTEST_MS));
}
