// @vitest-environment happy-dom
import { cleanup, renderHook } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';

import { usePulse } from './usePulse';

// In a test environment the drawing library ends every animation at once.
vi.hoisted(() => vi.stubEnv('NODE_ENV', 'development'));

afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

test('the value swings while enabled, without a jump, and rests at 1', async () => {
  // The animation runs on frames and measures its progress by `Date`, so both must follow the fake
  // clock together.
  vi.useFakeTimers({
    toFake: ['setTimeout', 'clearTimeout', 'requestAnimationFrame', 'cancelAnimationFrame', 'Date'],
  });
  const { result, rerender, unmount } = renderHook(
    (enabled: boolean) => usePulse({ min: 0.4, max: 1, duration: 700, enabled }),
    { initialProps: false },
  );
  const seen: number[] = [];
  result.current.addListener(({ value }) => seen.push(value));
  await vi.advanceTimersByTimeAsync(1000);
  expect(seen.filter((value) => value !== 1)).toEqual([]);

  rerender(true);
  // One swing there and back takes 1400 ms, so 5 s hold more than three.
  await vi.advanceTimersByTimeAsync(5000);
  expect([Math.min(...seen), Math.max(...seen)]).toEqual([0.4, 1]);
  // Sets each value against the one before it. A reset from 0.4 to 1 would show as a step of 0.6.
  const steps = seen.slice(1).map((value, i) => Math.abs(value - (seen[i] ?? value)));
  expect(Math.max(...steps)).toBeLessThan(0.1);

  rerender(false);
  // Emptied after the rerendering, so that only what comes once the pulse is disabled counts.
  seen.length = 0;
  await vi.advanceTimersByTimeAsync(1000);
  expect(seen.filter((value) => value !== 1)).toEqual([]);

  rerender(true);
  unmount();
  seen.length = 0;
  // The listener is still attached, so silence shows that unmounting stopped the loop.
  await vi.advanceTimersByTimeAsync(1000);
  expect(seen).toEqual([]);
});
