import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { PendingReloadCoordinator } from './PendingReloadCoordinator';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a reload runs once: at the end of an item, or when it has waited long enough', async () => {
  const coordinator = new PendingReloadCoordinator();
  const ran: string[] = [];
  const run = (name: string) => async () => void ran.push(name);

  expect(coordinator.tryFlushAtBoundary()).toBe(false);
  coordinator.request('ota_update', run('first'));
  coordinator.request('other', run('dropped'));
  expect(coordinator.tryFlushAtBoundary()).toBe(true);
  expect(coordinator.hasPending).toBe(false);
  await vi.advanceTimersByTimeAsync(90_000);
  expect(ran).toEqual(['first']);

  coordinator.request('ota_update', run('second'));
  await vi.advanceTimersByTimeAsync(90_000);
  expect(ran).toEqual(['first', 'second']);
});

test('a request made during a running one waits for its own turn, and a failure keeps nobody out', async () => {
  const coordinator = new PendingReloadCoordinator();
  let fail = (_error: Error) => {};
  coordinator.request('a', () => new Promise((_, reject) => (fail = reject)));
  coordinator.tryFlushAtBoundary();
  const next = vi.fn(async () => undefined);
  coordinator.request('b', next);
  expect(coordinator.tryFlushAtBoundary()).toBe(true);
  await vi.advanceTimersByTimeAsync(90_000);
  expect(next).not.toHaveBeenCalled();

  // A playlist whose only film loops has no boundary.
  fail(new Error('falhou'));
  await vi.advanceTimersByTimeAsync(90_000);
  expect(next).toHaveBeenCalledOnce();
});

test('whoever goes on without a reload waits no longer than a code is good', async () => {
  const coordinator = new PendingReloadCoordinator();
  const goOn = vi.fn();
  coordinator.request('ota_update', () => new Promise((resolve) => setTimeout(resolve, 120_000)));
  coordinator.tryFlushAtBoundary(goOn);
  await vi.advanceTimersByTimeAsync(25_000);
  expect(goOn).toHaveBeenCalledOnce();
  await vi.advanceTimersByTimeAsync(120_000);
  expect(goOn).toHaveBeenCalledOnce();
});
