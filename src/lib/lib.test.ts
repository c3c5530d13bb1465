import { afterEach, expect, test, vi } from 'vitest';

import { computeBackoffDelay } from './computeBackoffDelay';
import { HeldManager } from './HeldManager';
import { inTime } from './inTime';
import { Listeners } from './Listeners';
import { SingleFlight } from './SingleFlight';

afterEach(() => {
  vi.useRealTimers();
});

test('callers share a running operation, and a forgotten one does not end its successor', async () => {
  const flight = new SingleFlight<string>();
  const ends: ((text: string) => void)[] = [];
  const start = () => new Promise<string>((resolve) => ends.push(resolve));

  const first = flight.run(start);
  expect(flight.run(start)).toBe(first);
  flight.forget();
  const second = flight.run(start);
  ends[0]?.('a');
  expect(await first).toBe('a');
  expect(flight.run(start)).toBe(second);
  ends[1]?.('b');
  expect(await second).toBe('b');

  await expect(flight.run(() => Promise.reject(new Error('falhou')))).rejects.toThrow('falhou');
  expect(flight.isRunning).toBe(false);
});

test('a manager runs while somebody holds it', () => {
  const changes: string[] = [];
  const manager = new HeldManager(
    () => changes.push('start'),
    () => changes.push('stop'),
  );
  const releases = [manager.registerConsumer(), manager.registerConsumer()];
  releases[0]?.();
  releases[0]?.();
  expect(changes).toEqual(['start']);
  releases[1]?.();
  expect(changes).toEqual(['start', 'stop']);

  const stale = manager.registerConsumer();
  manager.stopForAll();
  manager.registerConsumer();
  stale();
  expect(changes.slice(2)).toEqual(['start', 'stop', 'start']);
});

test('an operation that takes too long gives the fallback and may fail unheard', async () => {
  vi.useFakeTimers();
  const late = new Promise<string>((_, reject) => setTimeout(() => reject(new Error('tarde')), 200));
  const result = inTime(late, 100, null);
  await vi.advanceTimersByTimeAsync(300);
  expect(await result).toBeNull();

  await expect(inTime(Promise.reject(new Error('logo')), 100, null)).rejects.toThrow('logo');
  expect(vi.getTimerCount()).toBe(0);
});

test('a listener may leave or fail while the others are told', () => {
  const failures: unknown[] = [];
  const listeners = new Listeners<[string]>((error) => failures.push(error));
  const heard: string[] = [];
  const leave = listeners.add((text) => {
    heard.push(`1 ${text}`);
    leave();
    throw new Error('falhou');
  });
  listeners.add((text) => heard.push(`2 ${text}`));
  listeners.tell('a');
  listeners.tell('b');
  expect(heard).toEqual(['1 a', '2 a', '2 b']);
  expect(failures).toHaveLength(1);
});

test.each([
  [0, 0, 2000],
  [1, 0, 2000],
  [4, 0, 16_000],
  [5, 0, 30_000],
  [5, 1000, 30_500],
  [5000, 0, 30_000],
])('attempt %d with a jitter of %d ms waits %d ms', (attempt, jitterMs, delay) => {
  const random = () => 0.5;
  expect(computeBackoffDelay({ attempt, baseMs: 2000, maxMs: 30_000, jitterMs, random })).toBe(delay);
});
