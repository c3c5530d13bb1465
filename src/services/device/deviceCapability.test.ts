import { expect, it } from 'vitest';

import { classifyMemoryTier } from './deviceCapability';

it.each([
  [null, 'low'],
  [Number.NaN, 'low'],
  [0, 'low'],
  [-1, 'low'],
  [1073741823, 'critical'],
  [1073741824, 'low'],
  [1288490188, 'low'],
  [1288490189, 'normal'],
])('takes a device with %s bytes of memory for a %s one', (totalMemory, tier) => {
  expect(classifyMemoryTier(totalMemory)).toBe(tier);
});
