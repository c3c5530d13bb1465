/*
 * Checks which neighbours a card gets inside a grid, at its edges and for an index outside it.
 */
import { expect, test } from 'vitest';

import { computeGridNeighbors } from './useGridFocusNavigation';

// Ten cards in four columns leave only 8 and 9 in the last row: card 5 goes down to 9, card 6 has
// nothing below. Zero columns count as one.
test.each([
  [0, 4, 10, { right: 1, down: 4 }],
  [3, 4, 10, { left: 2, down: 7 }],
  [5, 4, 10, { left: 4, right: 6, up: 1, down: 9 }],
  [6, 4, 10, { left: 5, right: 7, up: 2 }],
  [9, 4, 10, { left: 8, up: 5 }],
  [10, 4, 10, {}],
  [-1, 4, 10, {}],
  [2, 0, 3, { up: 1 }],
])('from card %d, with %d columns and %d cards', (index, columns, count, neighbors) => {
  const none = { left: null, right: null, up: null, down: null };
  expect(computeGridNeighbors(index, columns, count)).toEqual({ ...none, ...neighbors });
});
