/**
 * Whether a span of time since some moment is still running. A television's clock can be set back: a moment that
 * then seems to lie ahead counts as long past, or the span would last until the clock has caught up.
 */
export function isWithin(spanMs: number, elapsedMs: number): boolean {
  return elapsedMs >= 0 && elapsedMs < spanMs;
}
