export type Direction = 'up' | 'down' | 'left' | 'right';

type Place = Pick<DOMRectReadOnly, 'left' | 'right' | 'top' | 'bottom'>;

/** A place as somebody sees it who looks in the direction: where it begins and ends ahead, and to the sides. */
type Sight = [near: number, far: number, start: number, end: number];

const LOOKING: Readonly<Record<Direction, (place: Place) => Sight>> = {
  right: ({ left, right, top, bottom }) => [left, right, top, bottom],
  left: ({ left, right, top, bottom }) => [-right, -left, top, bottom],
  down: ({ left, right, top, bottom }) => [top, bottom, left, right],
  up: ({ left, right, top, bottom }) => [-bottom, -top, left, right],
};

/** Where a step leads: to what lies straight ahead, before what is nearer but aside. */
export function nextPlace<T extends Place>(
  from: Place,
  direction: Direction,
  places: readonly T[],
): T | null {
  const look = LOOKING[direction];
  const [near, far, start, end] = look(from);
  return cheapest(places, (place) => {
    const to = look(place);
    if (to[0] <= near || to[1] <= far) return Infinity;
    const ahead = Math.max(0, to[0] - far);
    const aside = Math.max(0, to[2] - end, start - to[3]);
    const offCentre = Math.abs(to[2] + to[3] - start - end) / 2;
    return ahead + 3 * aside + offCentre / 100;
  });
}

export function nearestPlace<T extends Place>(from: Place, places: readonly T[]): T | null {
  return cheapest(places, (to) =>
    Math.hypot(to.left + to.right - from.left - from.right, to.top + to.bottom - from.top - from.bottom),
  );
}

function cheapest<T>(places: readonly T[], costOf: (place: T) => number): T | null {
  let best: T | null = null;
  let lowest = Infinity;
  for (const place of places) {
    const cost = costOf(place);
    if (cost >= lowest) continue;
    best = place;
    lowest = cost;
  }
  return best;
}
