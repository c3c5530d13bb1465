import { expect, test } from 'vitest';

import { duckFactor } from './duckFactor';

test.each([
  ['medium', null, 0.2512],
  ['soft', -14, 0.5012],
  ['medium', -10, 0.1585],
  ['strong', -8, 0.0631],
  ['medium', -23, 0.5012],
  ['soft', -30, 1],
  ['loud', null, 0.2512],
])('"%s" under a track of %s LUFS lowers the video to %d', (intensity, loudness, gain) => {
  expect(duckFactor(intensity, true, loudness)).toBeCloseTo(gain, 4);
  expect(duckFactor(intensity, false, loudness)).toBe(1);
});
