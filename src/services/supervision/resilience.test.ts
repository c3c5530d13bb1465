import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { createMemoryDevice } from '../../platform/memory';
import { GlobalErrorHandler } from '../globalErrorHandler';
import { ResilienceSupervisor } from './ResilienceSupervisor';

const DAY = 86_400_000;

beforeEach(() => void vi.useFakeTimers({ now: Date.UTC(2026, 0, 5) }));
afterEach(() => void vi.useRealTimers());

test('a failure that is not fatal restarts the logic once a day, a fatal one each time', async () => {
  const { storage } = createMemoryDevice();
  const reload = vi.fn(async () => 'coalesced' as const);
  const report = async (fatal: boolean, detail = 'Error:rede após 3021 ms') => {
    await new ResilienceSupervisor(storage, reload).reportUnhealthy({ kind: 'x', detail, fatal });
    return reload.mock.calls.splice(0).length;
  };
  expect(await report(false)).toBe(1);
  expect(await report(false)).toBe(0);
  expect(await report(false, 'Error:rede após 87 ms')).toBe(0);
  expect(await report(false, 'Error:outra')).toBe(1);
  expect(await report(true)).toBe(1);
  expect(await report(true)).toBe(1);
  vi.setSystemTime(Date.now() + DAY);
  expect(await report(false)).toBe(1);
  storage.fail('set');
  expect(await report(false, 'Error:disco cheio')).toBe(0);
});

test('the same failure is told once in five seconds, and the system’s own handler always hears it', () => {
  const { globalErrors } = createMemoryDevice();
  const report = vi.fn();
  new GlobalErrorHandler(globalErrors, report).install();
  const previous = vi.fn();
  const crash = (isFatal: boolean) => globalErrors.crash(new Error('quebrou'), isFatal, previous);

  crash(false);
  expect(report).not.toHaveBeenCalled();
  crash(true);
  crash(true);
  expect(report).toHaveBeenCalledOnce();
  expect(report).toHaveBeenCalledWith({ kind: 'uncaught_error', detail: 'Error:quebrou', fatal: true });
  vi.advanceTimersByTime(5000);
  globalErrors.reject('quebrou');
  expect(report).toHaveBeenLastCalledWith({ kind: 'unhandled_rejection', detail: 'quebrou', fatal: false });
  expect(previous).toHaveBeenCalledTimes(3);
});
