import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { current } from '../../platform/current';
import { createMemoryDevice } from '../../platform/memory';
import { UpdateCoordinator } from './updateCoordinator';
import { ScheduledReloadService } from './scheduledReloadService';
import { createScheduledReloadStore } from './scheduledReloadState';
import { lifecycleOf } from '../scheduledReloadServiceLifecycle';
import { PlayerCovered, RestartFailed } from './PreparedRestart';
import { isInReloadWindow } from './reloadWindow';

const MINUTE = 60_000;
const device = createMemoryDevice();
const restart = vi.fn<() => Promise<never>>();

/** The television's local time, whatever its zone. */
const at = (day: number, hours: number, minutes: number) => new Date(2026, 0, day, hours, minutes);

beforeEach(() => {
  vi.useFakeTimers();
  device.reset();
  restart.mockReset().mockReturnValue(new Promise(() => undefined));
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

/** One run of the logic, with the clock as the device has it. */
async function start(now: Date) {
  vi.clearAllTimers();
  vi.setSystemTime(now);
  const lock = new UpdateCoordinator();
  const service = new ScheduledReloadService(
    device.storage,
    restart,
    lock,
    Date.now,
    createScheduledReloadStore(),
  );
  lifecycleOf(service).registerConsumer();
  await vi.advanceTimersByTimeAsync(0);
  return { service, lock };
}

const pass = (minutes: number) => vi.advanceTimersByTimeAsync(minutes * MINUTE);

test('the logic restarts once a night, at the end of an item', async () => {
  let { service } = await start(at(5, 2, 58));
  expect(service.shouldTrigger()).toBe(false);
  await pass(2);
  expect(service.shouldTrigger()).toBe(true);
  void service.trigger();
  void service.trigger();
  await pass(0);
  expect(restart).toHaveBeenCalledOnce();

  ({ service } = await start(at(5, 3, 3)));
  await pass(23 * 60);
  expect(service.shouldTrigger()).toBe(false);
  await pass(60);
  expect(service.shouldTrigger()).toBe(true);
});

test('a playlist whose only item never ends restarts at the end of the window', async () => {
  await start(at(5, 2, 59));
  await pass(30);
  expect(restart).not.toHaveBeenCalled();
  await pass(1);
  expect(restart).toHaveBeenCalledOnce();
});

test('a screen that came late into the window lets the night pass', async () => {
  const { service } = await start(at(5, 3, 10));
  expect(service.shouldTrigger()).toBe(true);
  await pass(60);
  expect(service.shouldTrigger()).toBe(false);
  expect(restart).not.toHaveBeenCalled();
});

test('an update that runs comes first', async () => {
  const { service, lock } = await start(at(5, 3, 0));
  lock.acquire('ota');
  await service.trigger();
  expect(restart).not.toHaveBeenCalled();
  expect(service.shouldTrigger()).toBe(true);
});

test('a screen that could not come to rest tries again, one that did not restart waits for the next night', async () => {
  const { service, lock } = await start(at(5, 3, 0));
  restart.mockRejectedValueOnce(new Error('the socket would not close'));
  await service.trigger();
  expect(lock.holder()).toBeNull();
  await pass(1);
  expect(service.shouldTrigger()).toBe(true);

  restart.mockRejectedValueOnce(new RestartFailed('nothing happened'));
  await service.trigger();
  await pass(20);
  expect(service.shouldTrigger()).toBe(false);
});

test('a night that cannot be remembered has no restart, or it would have one after the other', async () => {
  const { service } = await start(at(5, 3, 0));
  device.storage.fail('setMany');
  await service.trigger();
  expect(restart).not.toHaveBeenCalled();
});

test('a store that never answers does not keep the next restarts away', async () => {
  const { service, lock } = await start(at(5, 3, 0));
  device.storage.hang('setMany');
  void service.trigger();
  await pass(1 / 6);
  expect(lock.holder()).toBeNull();
  device.storage.heal();
  await pass(1);
  void service.trigger();
  await pass(0);
  expect(restart).toHaveBeenCalledOnce();
});

test('a store that answers in no run has one restart a night all the same', async () => {
  device.storage.hang('setMany');
  const before = await start(at(5, 2, 0));
  await pass(61);
  void before.service.trigger();
  await pass(1);
  expect(restart).toHaveBeenCalledOnce();

  const { service } = await start(at(5, 3, 2));
  for (let minute = 3; minute <= 30; minute += 1) {
    void service.trigger();
    await pass(1);
  }
  expect(restart).toHaveBeenCalledOnce();
  // What waits for it must not be written in the next test.
  device.storage.heal();
});

test.each<[string, left: Date, returned: Date, restarts: number]>([
  ['through the window', at(4, 22, 0), at(5, 7, 0), 1],
  ['for a week', at(1, 22, 0), at(8, 2, 0), 0],
  ['through a part of it', at(4, 22, 0), at(5, 3, 10), 0],
  ['in the evening', at(5, 18, 0), at(5, 23, 0), 0],
  ['for the minute in which its clock was first set', new Date(1970, 0, 1), at(5, 7, 0), 0],
])(
  'a television that was off %s restarts as it wakes, or when its night comes',
  async (_, left, returned, restarts) => {
    await start(left);
    current.applicationState.change('background');
    vi.setSystemTime(returned);
    current.applicationState.change('active');
    await pass(0);
    expect(restart).toHaveBeenCalledTimes(restarts);
  },
);

test('a television that wakes to its home screen restarts when the player is in front again', async () => {
  const { service } = await start(at(4, 22, 0));
  const show = (state: string) => current.applicationState.change(state);
  show('background');
  vi.setSystemTime(at(5, 7, 0));
  let refuse = (_: Error) => {};
  restart.mockReturnValueOnce(new Promise((_, reject) => (refuse = reject)));
  show('active');
  await pass(0);
  show('background');
  show('active');
  // The player is back before it has given up.
  refuse(new PlayerCovered());
  await pass(1);
  expect(service.shouldTrigger()).toBe(true);

  restart.mockRejectedValueOnce(new PlayerCovered());
  await service.trigger();
  show('background');
  show('active');
  await pass(0);
  expect(restart).toHaveBeenCalledTimes(3);
});

test('the window comes once, and whole, also in the nights in which the clock is changed in it', () => {
  vi.stubEnv('TZ', 'Europe/Helsinki');
  const window = { reloadWindowStart: 3, reloadWindowEnd: 3.5 };
  const minutesInWindow = (midnight: string) =>
    Array.from({ length: 24 * 60 }, (_, minute) => new Date(Date.parse(midnight) + minute * MINUTE)).filter(
      (date) => isInReloadWindow(date, window),
    ).length;
  // From three o'clock to four, and back from four to three.
  expect(new Date('2026-03-29T01:00:00Z').getHours()).toBe(4);
  expect(minutesInWindow('2026-03-28T22:00:00Z')).toBe(30);
  expect(minutesInWindow('2026-10-24T21:00:00Z')).toBe(30);
});
