/*
 * Checks that hexadecimal colours become rgba with alpha clamped and rounded to three decimals,
 * while other texts return unchanged, spaces included.
 */
import { expect, test } from 'vitest';

import { withAlpha } from './colorPalettes';

test.each([
  ['#FFF', 0.5, 'rgba(255, 255, 255, 0.5)'],
  [' #ff9500 ', 0.12345, 'rgba(255, 149, 0, 0.123)'],
  ['#FF950080', 1.7, 'rgba(255, 149, 0, 1)'],
  ['#000000', -2, 'rgba(0, 0, 0, 0)'],
  ['#FFFF', 0.5, '#FFFF'],
  [' red', 0.5, ' red'],
])('%s with alpha %d is %s', (color, alpha, translucent) => {
  expect(withAlpha(color, alpha)).toBe(translucent);
});
