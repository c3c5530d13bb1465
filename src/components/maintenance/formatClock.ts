/**
 * Turns a span of milliseconds into clock text, with minutes and seconds padded to two digits.
 */
const twoDigits = (value: number) => String(value).padStart(2, '0');

/** 14:59, or 1:05:09 from an hour on. */
export function formatClock(ms: number): string {
  // Rounds up, so 1 ms still reads 00:01; below zero reads 00:00.
  const seconds = Math.max(Math.ceil(ms / 1000), 0);
  const hours = Math.floor(seconds / 3600);
  const rest = `${twoDigits(Math.floor(seconds / 60) % 60)}:${twoDigits(seconds % 60)}`;
  return hours > 0 ? `${hours}:${rest}` : rest;
}
