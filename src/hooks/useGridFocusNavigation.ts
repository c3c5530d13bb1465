import { type RefObject, useEffect, useState } from 'react';
import type { View } from 'react-native';

import type { FocusNeighbours } from '../platform/views';

export interface GridNeighbors {
  /** The index of the card there, or null. */
  left: number | null;
  right: number | null;
  up: number | null;
  down: number | null;
}

const ALONE: GridNeighbors = { left: null, right: null, up: null, down: null };

/** Which card each direction key reaches in a grid that is filled row by row. Nothing wraps around. */
export function computeGridNeighbors(index: number, columns: number, count: number): GridNeighbors {
  if (index < 0 || index >= count) return ALONE;
  const width = Math.max(1, columns);
  const column = index % width;
  return {
    left: column > 0 ? index - 1 : null,
    right: column < width - 1 && index + 1 < count ? index + 1 : null,
    up: index >= width ? index - width : null,
    down: index + width < count ? index + width : null,
  };
}

/**
 * Names the neighbours of each card of a grid, so that the focus neither jumps across nor leaves out a short last row.
 * Where a card has none, the focus leaves the grid for whatever lies there.
 */
export function useGridFocusNavigation(columns: number, itemCount: number) {
  const [cards] = useState(() => new Map<number, RefObject<View | null>>());
  useEffect(() => {
    for (const index of cards.keys()) if (index >= itemCount) cards.delete(index);
  }, [cards, itemCount]);

  return {
    /** The reference that the card gives to its button; always the same one for an index. */
    registerItem(index: number): RefObject<View | null> {
      const card = cards.get(index) ?? { current: null };
      cards.set(index, card);
      return card;
    },
    /** Only cards that are there already: those of a new grid find each other when they are drawn again. */
    getFocusTargets(index: number): FocusNeighbours {
      const { left, right, up, down } = computeGridNeighbors(index, columns, itemCount);
      const viewOf = (neighbor: number | null) =>
        neighbor === null ? undefined : (cards.get(neighbor)?.current ?? undefined);
      return { left: viewOf(left), right: viewOf(right), up: viewOf(up), down: viewOf(down) };
    },
  };
}
