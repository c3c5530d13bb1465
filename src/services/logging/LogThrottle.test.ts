/*
 * Drives the throttle by a clock held in a local variable, so a test moves time by assignment and
 * never waits.
 */
import { expect, test } from 'vitest';

import { LogThrottle } from './LogThrottle';

test('a clock that is set back does not mute a line', () => {
  let now = 1_000_000;
  const throttle = new LogThrottle(10_000, { now: () => now });
  throttle.record('a');
  expect(throttle.record('a').emit).toBe(false);

  now -= 500_000;
  expect(throttle.record('a').emit).toBe(true);
});

test('what is still kept back can be had at any time', () => {
  let now = 0;
  const throttle = new LogThrottle(10_000, { now: () => now });
  for (const key of ['a', 'b', 'a', 'a']) throttle.record(key);
  now = 4000;
  // Of three 'a' one passed and two were kept back; 'b' came once, so it leaves no flush.
  expect(throttle.flushAll()).toEqual([{ key: 'a', suppressed: 2, windowMs: 4000 }]);
  expect(throttle.record('a')).toEqual({ emit: true, flushes: [] });
});
