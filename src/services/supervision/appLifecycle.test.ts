import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { createMemoryDevice } from '../../platform/memory';
import { AppLifecycleManager } from './appLifecycle';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function follow(manager: AppLifecycleManager) {
  const heard: [string, number][] = [];
  manager.subscribe(({ phase, backgroundDurationMs }) =>
    heard.push([phase, Math.round(backgroundDurationMs)]),
  );
  return heard;
}

test('a stay in the background is told once, and a longer one twice, whatever the system calls it', () => {
  const { applicationState } = createMemoryDevice();
  const heard = follow(new AppLifecycleManager(applicationState));
  applicationState.change('inactive');
  vi.advanceTimersByTime(300);
  applicationState.change('active');
  applicationState.change('inactive');
  applicationState.change('background');
  vi.advanceTimersByTime(2000);
  applicationState.change('active');
  expect(heard).toEqual([
    ['background', 0],
    ['foreground', 300],
    ['background', 0],
    ['sustained-background', 700],
    ['foreground', 2000],
  ]);
});

test('a start in the background is heard by everybody, also by those who join later', () => {
  const { applicationState } = createMemoryDevice();
  applicationState.current = 'background';
  const manager = new AppLifecycleManager(applicationState);
  const first = follow(manager);
  vi.advanceTimersByTime(700);
  const second = follow(manager);
  expect(first.map(([phase]) => phase)).toEqual(['background', 'sustained-background']);
  expect(second.map(([phase]) => phase)).toEqual(['sustained-background']);
  expect(manager.isForeground()).toBe(false);
});

test('an absence on purpose is told as expected for as long as was said, and no longer', () => {
  const { applicationState } = createMemoryDevice();
  const manager = new AppLifecycleManager(applicationState);
  const heard: [string, boolean][] = [];
  manager.subscribe(({ phase, isExpected }) => heard.push([phase, isExpected]));
  const leaveFor = (ms: number) => {
    heard.length = 0;
    applicationState.change('background');
    vi.advanceTimersByTime(ms);
    return heard;
  };

  manager.markIntentionalSystemActivity(300_000);
  manager.markIntentionalSystemActivity(1000);
  expect(leaveFor(299_999)).toEqual([
    ['background', true],
    ['sustained-background', true],
  ]);
  vi.advanceTimersByTime(1);
  expect(heard.at(-1)).toEqual(['sustained-background', false]);
  vi.advanceTimersByTime(600_000);
  expect(heard).toHaveLength(3);
  applicationState.change('active');

  // The next question of the same installation comes at once; whoever leaves later does so unasked.
  manager.markIntentionalSystemActivity(300_000);
  leaveFor(10_000);
  applicationState.change('active');
  vi.advanceTimersByTime(1499);
  expect(leaveFor(60_000)).toEqual([
    ['background', true],
    ['sustained-background', true],
  ]);
  applicationState.change('active');
  vi.advanceTimersByTime(1500);
  expect(leaveFor(10)).toEqual([['background', false]]);
});

test('a trip that came to nothing is expected no more', () => {
  const { applicationState } = createMemoryDevice();
  const manager = new AppLifecycleManager(applicationState);
  const heard: boolean[] = [];
  manager.subscribe(({ isExpected }) => heard.push(isExpected));
  manager.markIntentionalSystemActivity();
  manager.clearIntentionalSystemActivity();
  applicationState.change('background');
  expect(heard).toEqual([false]);
});
