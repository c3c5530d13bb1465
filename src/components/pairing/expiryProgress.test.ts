import { expect, test } from 'vitest';

import { COLORS } from '../../constants/colorPalettes';
import { pairingProgressColor, pairingProgressPercent } from './expiryProgress';

test.each([
  [400, 100, COLORS.SUCCESS],
  [150, 50, COLORS.SUCCESS],
  [61, 61 / 3, COLORS.SUCCESS],
  [60, 20, COLORS.WARNING],
  [31, 31 / 3, COLORS.WARNING],
  [30, 10, COLORS.ERROR],
  [-1, 0, COLORS.ERROR],
])('%i seconds left', (seconds, percent, color) => {
  expect(pairingProgressPercent(seconds)).toBeCloseTo(percent);
  expect(pairingProgressColor(seconds)).toBe(color);
});
