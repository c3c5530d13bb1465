import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { createMemoryDevice } from '../platform/memory';
import { ReloadHistory } from './restart/ReloadHistory';
import { RELOAD_HISTORY_KEY, SafeReload } from './safeReload';

beforeEach(() => void vi.useFakeTimers({ now: 1_000_000_000 }));
afterEach(() => void vi.useRealTimers());

function start({ history = [] as readonly unknown[] } = {}) {
  const device = createMemoryDevice();
  device.storage.entries.set(RELOAD_HISTORY_KEY, JSON.stringify(history));
  const reload = vi.fn(() => new Promise<void>(() => undefined));
  const memory = new ReloadHistory(device.storage);
  return { device, memory, reload, safeReload: new SafeReload(memory, { reload }).run };
}

const ago = (...seconds: number[]) => seconds.map((each) => 1_000_000_000 - each * 1000);

test('a run that keeps reloading itself is stopped, unless the reload is forced', async () => {
  const looping = start({ history: [...ago(100, 200, 300), 'odd'] });
  expect(await looping.safeReload('codec_death_spiral', 'test')).toBe('circuit_open');
  expect(looping.reload).not.toHaveBeenCalled();
  void looping.safeReload('ota_update', 'test', { force: true });
  await vi.advanceTimersByTimeAsync(0);
  expect(looping.reload).toHaveBeenCalledOnce();
  expect(await looping.memory.read()).toEqual(ago(100, 200, 300));
  expect(await looping.memory.readEvent()).toEqual({
    reason: 'ota_update',
    source: 'test',
    ts: 1_000_000_000,
  });

  const aged = start({ history: ago(100, 200, 600) });
  void aged.safeReload('codec_death_spiral', 'test');
  await vi.advanceTimersByTimeAsync(0);
  expect(aged.reload).toHaveBeenCalledOnce();
  expect(await aged.memory.read()).toEqual(ago(100, 200, 0));
});

test('a reload that restarts nothing fails for everybody who waits, and the next one waits a minute', async () => {
  const { memory, reload, safeReload } = start();
  reload.mockResolvedValue(undefined);
  const outcomes = Promise.allSettled([
    safeReload('resilience_runtime_frozen', 'a'),
    safeReload('ota_update', 'b', { force: true }),
  ]);
  await vi.advanceTimersByTimeAsync(15_000);
  expect((await outcomes).map(({ status }) => status)).toEqual(['rejected', 'rejected']);
  expect(reload).toHaveBeenCalledOnce();
  // The next start would take a crash for it.
  expect(await memory.readEvent()).toBeNull();

  expect(await safeReload('resilience_runtime_frozen', 'a')).toBe('coalesced');
  await vi.advanceTimersByTimeAsync(60_000);
  void safeReload('resilience_runtime_frozen', 'a').catch(() => undefined);
  await vi.advanceTimersByTimeAsync(0);
  expect(reload).toHaveBeenCalledTimes(2);
});

test.each([
  ['from the beginning', [false]],
  ['by the time of the restart', [true, false]],
])(
  'behind something else nothing restarts, not even when forced, and nothing is remembered of it: %s',
  async (_, answers) => {
    const { memory, reload } = start();
    const isInFront = () => answers.shift() ?? false;
    const { run } = new SafeReload(memory, { reload }, undefined, undefined, isInFront);
    expect(await run('ota_update', 'test', { force: true })).toBe('covered');
    expect(reload).not.toHaveBeenCalled();
    expect(await memory.readEvent()).toBeNull();
  },
);

test.each(['get', 'set'] as const)(
  'a store whose "%s" never answers does not keep a restart away',
  async (call) => {
    const { device, reload, safeReload } = start();
    device.storage.hang(call);
    void safeReload('resilience_uncaught_error', 'test');
    await vi.advanceTimersByTimeAsync(15_000);
    expect(reload).toHaveBeenCalledOnce();
  },
);

test('a run that holds forgets the reloads that led to it', async () => {
  const { memory } = start({ history: ago(1, 2, 3) });
  memory.clearOnStability();
  await vi.advanceTimersByTimeAsync(60_000);
  memory.clearOnStability();
  expect(await memory.read()).toHaveLength(3);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await memory.read()).toEqual([]);
});
