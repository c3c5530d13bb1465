import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { MediaRefreshGate } from './mediaRefreshGate';

let gate: MediaRefreshGate;

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5) });
  gate = new MediaRefreshGate();
});

afterEach(() => {
  vi.useRealTimers();
});

const taking = (ms: number) => () => new Promise<void>((resolve) => setTimeout(resolve, ms));
const ask = (refresh = async () => {}, forceImmediate = false) =>
  gate.run(refresh, { reason: 'test', forceImmediate });

test('who asks during a refresh waits for its end and gets no other, even by force', async () => {
  const first = ask(taking(1000));
  const others = vi.fn(async () => {});
  const waiting = [ask(others), ask(others, true)];
  const isAnswered = vi.fn();
  void Promise.all(waiting).then(isAnswered);
  await vi.advanceTimersByTimeAsync(999);
  expect(isAnswered).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(await Promise.all([first, ...waiting])).toMatchObject([
    { status: 'executed', durationMs: 1000 },
    { status: 'deduplicated' },
    { status: 'deduplicated' },
  ]);
  expect(others).not.toHaveBeenCalled();
});

test.each([
  ['right after a success is refused', 4999, false, 'throttled'],
  ['a little later runs', 5000, false, 'executed'],
  ['by force always runs', 0, true, 'executed'],
])('a request %s, whatever the date does', async (_, passed, force, status) => {
  await ask();
  vi.setSystemTime(0);
  await vi.advanceTimersByTimeAsync(passed);
  expect(await ask(undefined, force)).toMatchObject({ status });
});

test('a failure is told to the one who asked first, and starts no cool-down', async () => {
  const first = ask(vi.fn<() => Promise<void>>().mockRejectedValue('no network'));
  const second = ask();
  expect(await first).toEqual({ status: 'failed', error: new Error('no network') });
  expect(await second).toEqual({ status: 'deduplicated' });
  expect(await ask()).toMatchObject({ status: 'executed' });
});

test('a refresh that hangs is given up after a minute, and its late end leaves the next one alone', async () => {
  const hung = ask(taking(90_000));
  await vi.advanceTimersByTimeAsync(60_000);
  const patient = ask();
  await vi.advanceTimersByTimeAsync(1);
  const next = ask(taking(60_000));
  await vi.advanceTimersByTimeAsync(30_000);
  const late = ask(undefined, true);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(await Promise.all([hung, patient, next, late])).toMatchObject([
    { status: 'executed' },
    { status: 'deduplicated' },
    { status: 'executed' },
    { status: 'deduplicated' },
  ]);
});
