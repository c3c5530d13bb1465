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
