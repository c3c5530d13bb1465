export type Direction = 'up' | 'down' | 'left' | 'right';

export interface Place extends Pick<DOMRectReadOnly, 'left' | 'right' | 'top' | 'bottom'> {
  /** What it scrolls in. */
  list?: unknown;
}

/** A place as somebody sees it who looks in the direction: where it begins and ends ahead, and to the sides. */
interface Sight {
  near: number;
  far: number;
  start: number;
  end: number;
}

const LOOKING: Readonly<Record<Direction, (place: Place) => Sight>> = {
  right: ({ left, right, top, bottom }) => ({ near: left, far: right, start: top, end: bottom }),
  left: ({ left, right, top, bottom }) => ({ near: -right, far: -left, start: top, end: bottom }),
  down: ({ left, right, top, bottom }) => ({ near: top, far: bottom, start: left, end: right }),
  up: ({ left, right, top, bottom }) => ({ near: -bottom, far: -top, start: left, end: right }),
};

/**
 * Where a step leads on a television, whose system knows nothing but rectangles. A screen can name a neighbour. A list
 * that scrolls keeps the focus from its top to its bottom.
 */
export function nextPlace<T extends Place>(
  from: Place,
  direction: Direction,
  places: readonly T[],
  named?: T,
): T | null {
  const search = (among: readonly T[]) =>
    named && among.includes(named) ? named : bestPlace(from, direction, among);
  const isAlongList = from.list != null && (direction === 'up' || direction === 'down');
  const inList = isAlongList ? search(places.filter(({ list }) => list === from.list)) : null;
  return inList ?? search(places);
}

/** Of equals, the one that is drawn first. */
function bestPlace<T extends Place>(from: Place, direction: Direction, places: readonly T[]): T | null {
  const look = LOOKING[direction];
  const origin = look(from);
  let best: { place: T; sight: Sight } | null = null;
  for (const place of places) {
    const sight = look(place);
    const isAhead = sight.far > origin.far && (sight.near > origin.near || sight.near >= origin.far);
    if (isAhead && (!best || isBetter(sight, best.sight))) best = { place, sight };
  }
  return best?.place ?? null;

  function isBetter(one: Sight, other: Sight): boolean {
    if (isStraighter(one, other)) return true;
    return !isStraighter(other, one) && costOf(one) < costOf(other);
  }

  /** To the sides, what lies straight ahead always wins; up and down, only what isn't farther than the end of the other. */
  function isStraighter(one: Sight, other: Sight): boolean {
    if (!isStraightAhead(one) || isStraightAhead(other)) return false;
    const isSideways = direction === 'left' || direction === 'right';
    return isSideways || other.near < origin.far || distanceTo(one) < Math.max(1, other.far - origin.far);
  }

  function isStraightAhead({ start, end }: Sight): boolean {
    return end > origin.start && start < origin.end;
  }

  function distanceTo({ near }: Sight): number {
    return Math.max(0, near - origin.far);
  }

  function costOf(sight: Sight): number {
    const aside = (sight.start + sight.end - origin.start - origin.end) / 2;
    return 13 * distanceTo(sight) ** 2 + aside ** 2;
  }
}
