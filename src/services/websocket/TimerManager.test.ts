/*
 * Exercises the timer manager on a fake clock, where each test arms named timers, moves time
 * forward and checks what ran and what is still registered. Every test gets a new manager, so
 * names can't leak from one to the next.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { TimerManager } from './TimerManager';

let timers: TimerManager;

beforeEach(() => {
  vi.useFakeTimers();
  timers = new TimerManager();
});

afterEach(() => {
  vi.useRealTimers();
});

test('a name holds one timer: the newest', () => {
  const [first, second] = [vi.fn(), vi.fn()];
  timers.set('reconnect', first, 1000, 'timeout');
  // Replacement goes by name alone, even across types: the timeout never fires, and the interval
  // fires at 1000 and 2000.
  timers.set('reconnect', second, 1000, 'interval');
  vi.advanceTimersByTime(2000);
  expect(first).not.toHaveBeenCalled();
  expect(second).toHaveBeenCalledTimes(2);
  expect(timers.size).toBe(1);
});

test('a one-shot timer is gone once it has fired, unless its callback has armed its own name again', () => {
  let rounds = 0;
  const arm = () => timers.set('reauth', run, 1000, 'timeout');
  const run = () => {
    rounds += 1;
    // Rounds 1 and 2 arm the name again and round 3 doesn't, so the callback runs at 1000, 2000
    // and 3000 and the name is then free.
    if (rounds < 3) arm();
  };
  arm();
  vi.advanceTimersByTime(1000);
  expect(timers.isActive('reauth')).toBe(true);
  vi.advanceTimersByTime(10_000);
  expect(rounds).toBe(3);
  expect(timers.isActive('reauth')).toBe(false);
  expect(timers.clear('reauth')).toBe(false);
  expect(vi.getTimerCount()).toBe(0);
});

test('a callback that throws or rejects is logged, and its interval goes on', async () => {
  const logged = vi.spyOn(console, 'error').mockReturnValue();
  const failures = [
    () => {
      throw new Error('thrown');
    },
    async () => {
      throw new Error('rejected');
    },
  ];
  // The third call finds the list empty and returns undefined, hence three calls but two logged
  // lines.
  const callback = vi.fn(() => failures.shift()?.());
  timers.set('heartbeat', callback, 1000, 'interval');
  // The asynchronous variant lets promises settle between ticks, which the rejected callback needs
  // to be logged.
  await vi.advanceTimersByTimeAsync(3000);
  expect(callback).toHaveBeenCalledTimes(3);
  expect(logged.mock.calls.map(([line]) => String(line))).toEqual([
    expect.stringMatching(/Timer callback error: heartbeat.*thrown/),
    expect.stringMatching(/Timer callback error: heartbeat.*rejected/),
  ]);
});

test('paused intervals resume, except those cleared meanwhile; one-shot timers run on', () => {
  const [kept, cleared, once] = [vi.fn(), vi.fn(), vi.fn()];
  timers.set('kept', kept, 1000, 'interval');
  timers.set('cleared', cleared, 1000, 'interval');
  timers.set('once', once, 1000, 'timeout');
  const paused = timers.pauseIntervals();
  timers.clear('cleared');
  vi.advanceTimersByTime(5000);
  expect(kept).not.toHaveBeenCalled();
  expect(once).toHaveBeenCalledOnce();

  timers.resumeIntervals(paused);
  vi.advanceTimersByTime(1000);
  expect(kept).toHaveBeenCalledOnce();
  expect(cleared).not.toHaveBeenCalled();
});

test('restart gives the full duration again; clearAll leaves nothing running', () => {
  const callback = vi.fn();
  timers.set('guard', callback, 1000, 'timeout');
  timers.set('watchdog', callback, 1000, 'interval');
  vi.advanceTimersByTime(900);
  // The restart at 900 moves the guard's end to 1900, so by 1800 only the watchdog has fired,
  // once. Its age keeps counting from when it was armed, not from its last tick.
  expect(timers.restart('guard')).toBe(true);
  expect(timers.restart('unknown')).toBe(false);
  vi.advanceTimersByTime(900);
  expect(callback).toHaveBeenCalledTimes(1);
  expect(timers.getActiveTimers()).toEqual([
    { name: 'guard', type: 'timeout', age: 900, duration: 1000 },
    { name: 'watchdog', type: 'interval', age: 1800, duration: 1000 },
  ]);
  timers.clearAll();
  expect(vi.getTimerCount()).toBe(0);
});
