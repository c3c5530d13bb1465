import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { createMemoryDevice } from '../../platform/memory';
import { GlobalErrorHandler } from '../globalErrorHandler';
import type { UpdateFlow } from '../restart/updateCoordinator';
import { canRunFeature, configureDegradationSource } from './degradationPolicy';
import { ResilienceSupervisor } from './ResilienceSupervisor';
import { exitSafeMode, initSafeMode, isSafeModeActive } from './recovery/safeMode';

const HOUR = 3_600_000;
const DAY = 24 * HOUR;
const NOW = Date.UTC(2026, 0, 5);

beforeEach(() => void vi.useFakeTimers({ now: NOW }));
afterEach(() => void vi.useRealTimers());

function supervise(storage = createMemoryDevice().storage) {
  const supervisor = new ResilienceSupervisor(storage);
  const means = {
    isOtaAvailable: vi.fn(() => false),
    applyOta: vi.fn(async () => undefined),
    dryReload: vi.fn(async (_reason: string, _source: string) => undefined),
    enterSafeMode: vi.fn(async (_reason: string) => undefined),
    readReloadHistory: vi.fn(async (): Promise<number[]> => []),
    activeUpdateFlow: vi.fn((): UpdateFlow | null => null),
  };
  supervisor.configure(means);
  return { ...means, report: supervisor.reportUnhealthy };
}

test('a failure that is not fatal restarts the logic once a day, a fatal one each time', async () => {
  const { storage } = createMemoryDevice();
  const restarts = async (fatal: boolean, detail = 'Error:rede após 3021 ms') => {
    const { report, dryReload } = supervise(storage);
    await report({ kind: 'x', detail, fatal });
    return dryReload.mock.calls.length;
  };
  expect(await restarts(false)).toBe(1);
  expect(await restarts(false)).toBe(0);
  expect(await restarts(false, 'Error:rede após 87 ms')).toBe(0);
  expect(await restarts(false, 'Error:sem resposta de https://cdn.test/filme?sig=AbCd')).toBe(1);
  expect(await restarts(false, 'Error:sem resposta de https://cdn.test/outro?sig=XyZw')).toBe(0);
  expect(await restarts(false, 'Error:outra')).toBe(1);
  expect(await restarts(true)).toBe(1);
  expect(await restarts(true)).toBe(1);
  vi.setSystemTime(Date.now() + DAY);
  expect(await restarts(false)).toBe(1);
  storage.fail('set');
  expect(await restarts(false, 'Error:disco cheio')).toBe(0);
});

test('one recovery at a time, and none within 8 s of the last or beside an update', async () => {
  const { report, dryReload, activeUpdateFlow } = supervise();
  const signal = { kind: 'runtime_frozen', detail: 'gap streak 2', fatal: true };
  await Promise.all([report(signal), report(signal)]);
  vi.advanceTimersByTime(7999);
  await report(signal);
  expect(dryReload).toHaveBeenCalledExactlyOnceWith('resilience_runtime_frozen', 'resilienceSupervisor');
  vi.advanceTimersByTime(1);
  activeUpdateFlow.mockReturnValueOnce('native');
  await report(signal);
  expect(dryReload).toHaveBeenCalledOnce();
  await report(signal);
  expect(dryReload).toHaveBeenCalledTimes(2);
});

test('an update comes first, but for no longer than a minute; restarts in a loop end in safe mode', async () => {
  const signal = { kind: 'background_stuck', detail: 'x', fatal: true };
  const updating = supervise();
  updating.isOtaAvailable.mockReturnValue(true);
  updating.applyOta.mockReturnValue(new Promise(() => undefined));
  void updating.report(signal);
  await vi.advanceTimersByTimeAsync(59_999);
  expect(updating.applyOta).toHaveBeenCalled();
  expect(updating.dryReload).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(updating.dryReload).toHaveBeenCalled();

  const looping = supervise();
  looping.isOtaAvailable.mockReturnValue(true);
  looping.readReloadHistory.mockResolvedValue([1, 2, 3].map((minutes) => Date.now() - minutes * 60_000));
  await looping.report(signal);
  expect(looping.enterSafeMode).toHaveBeenCalledWith('circuit_open:background_stuck');
  expect(looping.applyOta).not.toHaveBeenCalled();
  expect(looping.dryReload).not.toHaveBeenCalled();
});

test.each([
  ['an hour ago', { active: true, reason: 'circuit_open:x', since: NOW - HOUR }, true],
  ['two days ago', { active: true, reason: 'circuit_open:x', since: NOW - 2 * DAY }, false],
  ['by a clock that was ahead', { active: true, reason: 'circuit_open:x', since: NOW + DAY }, false],
  ['and ended', { active: false, reason: null, since: 0 }, false],
  ['and damaged', null, false],
])('safe mode that began %s is taken up at the start, or dropped', async (_when, stored, isActive) => {
  const { storage } = createMemoryDevice();
  await storage.set('@quenvaris:safe_mode', JSON.stringify(stored));
  expect((await initSafeMode(storage)).active).toBe(isActive);
  configureDegradationSource(isSafeModeActive);
  expect(canRunFeature('usbScan')).toBe(!isActive);
  expect(canRunFeature('mediaPlayback')).toBe(true);
  await exitSafeMode(storage);
  expect(storage.entries.size).toBe(0);
});

test('the same failure is told once in five seconds, and the system never ends the logic for it', () => {
  const { globalErrors } = createMemoryDevice();
  const endLogic = vi.spyOn(globalErrors, 'endLogic');
  const report = vi.fn();
  new GlobalErrorHandler(globalErrors, report).install();
  const crash = (isFatal: boolean) => globalErrors.crash(new Error('quebrou'), isFatal);

  crash(false);
  expect(report).not.toHaveBeenCalled();
  crash(true);
  crash(true);
  expect(report).toHaveBeenCalledOnce();
  expect(report).toHaveBeenCalledWith({ kind: 'uncaught_error', detail: 'Error:quebrou', fatal: true });
  vi.advanceTimersByTime(5000);
  globalErrors.reject('quebrou');
  expect(report).toHaveBeenLastCalledWith({ kind: 'unhandled_rejection', detail: 'quebrou', fatal: false });
  expect(endLogic).not.toHaveBeenCalled();
});
