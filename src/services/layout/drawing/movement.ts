/** What moves on a page: blocks that take turns, scrolling texts, pulsing tags. */

export const DEFAULT_MARQUEE_SPEED = 60;

export function resolveMarqueeSpeed(value: unknown): number {
  return typeof value === 'number' && Number.isFinite(value) && value > 0 ? value : DEFAULT_MARQUEE_SPEED;
}

/** A block's own word counts before the canvas's. */
export function resolvePromoAnimation(ofBlock: unknown, ofCanvas: unknown): boolean {
  return [ofBlock, ofCanvas].find((value) => typeof value === 'boolean') ?? true;
}

/** Told from the time since the rotation began, so that a late tick doesn't delay those after it. */
export function resolvePlaylistIndex(count: number, intervalMs: number, elapsedMs: number): number {
  return count <= 1 ? 0 : Math.floor(Math.max(0, elapsedMs) / Math.max(1, intervalMs)) % count;
}

export const shouldAutoPlay = (count: number): boolean => count >= 2;
