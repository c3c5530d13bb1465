/*
 * Drives the update logic from start to restart on an in-memory device, under a clock that the
 * tests move by hand. A run is wired by start(): service, runtime, coordinator, lock and restart
 * work on one device, and the parts it returns are what a test reads or disturbs. Whatever
 * outlives a restart goes through the device, since the logic's own objects are built anew. A test
 * sets the server's offer, lets time pass, ends an item with tryFlushAtBoundary(), and judges by
 * the count of reloads and by what the storage holds.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { current } from '../../platform/current';
import { createMemoryDevice, type MemoryDevice } from '../../platform/memory';
import { localUploadSession } from '../localUpload/localUploadSession';
import { PendingReloadCoordinator } from '../restart/PendingReloadCoordinator';
import { ReloadHistory } from '../restart/ReloadHistory';
import { UpdateCoordinator } from '../restart/updateCoordinator';
import { SafeReload } from '../safeReload';
import { PreparedRestart } from '../restart/PreparedRestart';
import { ACCOUNT_KEYS } from '../persistence/storedKeys';
import { UpdateCircuitBreaker } from './UpdateCircuitBreaker';
import { UpdateManagerRuntime } from './updateManagerRuntime';
import { STORAGE_KEYS, UpdateRecord } from './UpdateRecord';
import { UpdateService } from './updateService';
import { createUpdateStatus } from './updateStatus';

/**
 * Tests vary it by spreading: another id makes another update, while version '1.0.0' makes an
 * offer that only repeats the package and so counts as none.
 */
const OFFER = { id: 'b7c1d2e3-0000', createdAt: '2026-01-05T00:00:00Z', version: '1.0.1' };

/**
 * Replaced by restart() and in the middle of some tests, so read it afresh instead of keeping its
 * updater or storage across a restart.
 */
let device: MemoryDevice;

// The clock is faked before a run is built, so that the timers and times of that run are under the
// test's control.
beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5) });
  device = createMemoryDevice();
});

afterEach(() => {
  vi.useRealTimers();
});

/**
 * The async variant also lets promises settle between timers. pass(0) therefore carries a chain of
 * awaited answers forward without moving the clock.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

/** The updates of one run of the logic. */
function start() {
  // Taken once for this run: after a restart it still holds the old device, as a run that has
  // ended would.
  const { storage, updater } = device;
  // The player as the updates see it. Its shutdown succeeds at once unless a test puts another
  // behaviour in its place.
  const owner = {
    setUpdateDownloading: vi.fn(),
    prepareForReload: vi.fn(async () => undefined),
    resumeAfterShutdown: vi.fn(async () => undefined),
  };
  // Handed back to the test as well, which can hold it in the name of another kind of update.
  const lock = new UpdateCoordinator();
  // Both run functions are passed on without their objects, so they have to work when called
  // detached.
  const restart = new PreparedRestart(owner, new SafeReload(new ReloadHistory(storage), updater).run, storage)
    .run;
  // A store of its own for each run: with the shared one, a pending update would leak from one run
  // or test into the next.
  const status = createUpdateStatus();
  const record = new UpdateRecord(storage);
  const coordinator = new PendingReloadCoordinator();
  const service = new UpdateService({ platform: device, status, record, owner, restart, lock });
  const runtime = new UpdateManagerRuntime({
    service,
    platform: device,
    status,
    record,
    breaker: new UpdateCircuitBreaker({}, storage),
    coordinator,
  });
  // Sets the runtime going. The function it returns is the way to end the run, and with it the
  // run's timers.
  const stop = runtime.registerConsumer();
  return { owner, lock, status, service, coordinator, stop };
}

/** The player restarts, on the update unless the platform has fallen back to what it knows to work. */
function restart({ runsUpdate }: { runsUpdate: boolean }) {
  // The old run would otherwise go on beside the new one, and its timers would fire in the middle
  // of the next run.
  vi.clearAllTimers();
  // Has to come before device.restart(), which makes the next device out of the state of this one.
  if (!runsUpdate) device.updater.downloaded = null;
  device = device.restart();
  return start();
}

test('an update is downloaded, waits for the end of the item, and is known by the next start', async () => {
  device.updater.offer = OFFER;
  const { owner, status, coordinator } = start();
  // No time is needed for the check and the download, because the memory device answers with
  // promises alone.
  await pass(0);
  expect(status.getState()).toMatchObject({ isUpdatePending: true, availableVersion: OFFER.id });
  expect(owner.setUpdateDownloading.mock.calls).toEqual([[true], [false]]);

  // The update is ready, yet for ten seconds nothing restarts: it waits for the end of an item,
  // which the next step reports.
  await pass(10_000);
  expect(device.updater.reloads).toBe(0);
  expect(coordinator.tryFlushAtBoundary()).toBe(true);
  await pass(0);
  expect(owner.prepareForReload).toHaveBeenCalledOnce();
  expect(device.updater.reloads).toBe(1);
  // Left in the storage for the start that follows. A restart that is given up has to remove it
  // again, as a later test expects.
  expect(device.storage.entries.get(ACCOUNT_KEYS.POST_RELOAD)).toBe('true');

  // The next run has nothing but the storage to learn from that a restart was meant to bring this
  // update.
  const next = restart({ runsUpdate: true });
  await pass(120_000);
  expect(device.storage.entries.get(STORAGE_KEYS.LAST_UPDATE_STATUS)).toBe('applied');
  expect(next.status.getState()).toMatchObject({ isUpdateAvailable: false, isUpdatePending: false });
});

test('an update that never becomes the running one is left alone, also after restarts, until another one comes', async () => {
  device.updater.offer = OFFER;
  const { coordinator } = start();
  await pass(10_000);
  coordinator.tryFlushAtBoundary();
  await pass(0);

  // One more start on the old logic, with the platform still holding the update ready. Its hour
  // leaves room for many checks, none of which may announce, fetch or apply it.
  const restartOnOldLogic = async () => {
    const next = restart({ runsUpdate: false });
    // Set in the same turn as the start, before a promise or timer of the new run gets to go on.
    device.updater.pending = { isAvailable: true, isPending: true, available: OFFER };
    // The restart has put a new device in place, so the spy has to be set on this one.
    const fetch = vi.spyOn(device.updater, 'fetch');
    const announce = vi.fn();
    // Listens to each change, as an offer that is shown for a moment and withdrawn would be missed
    // by a look at the end.
    next.status.subscribe(({ isUpdateAvailable }) => {
      if (isUpdateAvailable) announce();
    });
    await pass(3_600_000);
    expect(announce).not.toHaveBeenCalled();
    expect(fetch).not.toHaveBeenCalled();
    expect(next.coordinator.hasPending).toBe(false);
    expect(device.updater.reloads).toBe(0);
    return { ...next, fetch };
  };
  await restartOnOldLogic();
  expect(device.storage.entries.get(STORAGE_KEYS.LAST_UPDATE_STATUS)).toBe('not-applied');
  // The second restart shows that the verdict is kept in the storage: the run that reached it is
  // gone.
  const { fetch, coordinator: next } = await restartOnOldLogic();

  // The refusal holds for one id. Another id is fetched within a minute, once.
  device.updater.pending = { isAvailable: false, isPending: false };
  device.updater.offer = { ...OFFER, id: 'the-mended-one' };
  await pass(60_000);
  expect(fetch).toHaveBeenCalledOnce();
  expect(next.hasPending).toBe(true);
});

test('an update that waits for the restart keeps its name when the server offers a newer one', async () => {
  device.updater.offer = OFFER;
  const { coordinator } = start();
  await pass(0);
  // The first update is already on the device. If the record took over the newer id, the next
  // start would look for 'the-next-one' and find the first one running.
  device.updater.offer = { ...OFFER, id: 'the-next-one' };
  await pass(60_000);
  coordinator.tryFlushAtBoundary();
  await pass(0);
  restart({ runsUpdate: true });
  await pass(0);
  expect(device.storage.entries.get(STORAGE_KEYS.LAST_UPDATE_STATUS)).toBe('applied');
});

test('an update that the server replaces while it is on its way is known by its own name', async () => {
  device.updater.offer = OFFER;
  // Bound and kept before the spy takes its place, since the spy itself has to ask the original.
  const check = device.updater.check.bind(device.updater);
  vi.spyOn(device.updater, 'check').mockImplementation(async () => {
    const answer = await check();
    // The check has answered with one id and the download brings another. The id written down must
    // be that of the download, or the next start would take it for an update that failed.
    device.updater.offer = { ...OFFER, id: 'the-next-one' };
    return answer;
  });
  const { coordinator } = start();
  await pass(10_000);
  coordinator.tryFlushAtBoundary();
  await pass(0);
  restart({ runsUpdate: true });
  await pass(0);
  expect(device.updater.updateId).toBe('the-next-one');
  expect(device.storage.entries.get(STORAGE_KEYS.LAST_UPDATE_STATUS)).toBe('applied');
});

test('an update that the server withholds for a moment costs no restart, and comes when it is there', async () => {
  Object.assign(device.updater, { offer: OFFER, isWithheld: true });
  const { status, coordinator } = start();
  await pass(60_000);
  expect(status.getState().isUpdatePending).toBe(false);
  expect(coordinator.hasPending).toBe(false);
  device.updater.isWithheld = false;
  // Nobody ends an item here, so the reload also shows that waiting for such an end has a limit of
  // its own.
  await pass(300_000);
  expect(device.updater.reloads).toBe(1);
});

test('the picture does not wait long for a server that leaves the last look unanswered', async () => {
  device.updater.offer = OFFER;
  const { coordinator } = start();
  await pass(10_000);
  // Silenced only after the download, so that it is the look just before the restart that gets no
  // answer. Five seconds later the restart has gone ahead without it.
  vi.spyOn(device.updater, 'check').mockReturnValue(new Promise(() => undefined));
  coordinator.tryFlushAtBoundary();
  await pass(5000);
  expect(device.updater.reloads).toBe(1);
});

test('an update whose restart something came in front of is applied after that', async () => {
  device.updater.offer = OFFER;
  const { owner, coordinator } = start();
  // Only the first attempt is disturbed: the application goes to the background while the player
  // is being shut down.
  owner.prepareForReload.mockImplementationOnce(async () => {
    current.applicationState.change('background');
    return undefined;
  });
  await pass(10_000);
  coordinator.tryFlushAtBoundary();
  await pass(0);
  // The player had been told to shut down, so giving the restart up has to bring it back.
  expect(owner.resumeAfterShutdown).toHaveBeenCalledOnce();
  expect(device.updater.reloads).toBe(0);
  current.applicationState.change('active');
  // No further end of an item is reported: coming back to the foreground and some time are enough.
  await pass(100_000);
  expect(device.updater.reloads).toBe(1);
});

test('a store that never answers keeps the screen dark for seconds, and no restart away', async () => {
  device.updater.offer = OFFER;
  const { coordinator } = start();
  await pass(10_000);
  // Only writes that concern this key hang; the rest of the storage goes on answering.
  device.storage.hang('setMany', { only: new RegExp(ACCOUNT_KEYS.POST_RELOAD) });
  coordinator.tryFlushAtBoundary();
  await pass(15_000);
  expect(device.updater.reloads).toBe(1);
});

test('a restart that never comes is taken back, and the update stays for the next one', async () => {
  device.updater.offer = OFFER;
  const { owner, lock, status, service, coordinator } = start();
  await pass(10_000);
  coordinator.tryFlushAtBoundary();
  // The memory device counts the reload but lets the run live on, which is how a restart that
  // never comes looks. The player is brought back at 15,000 milliseconds exactly, not one earlier.
  await pass(14_999);
  expect(owner.resumeAfterShutdown).not.toHaveBeenCalled();
  await pass(1);
  expect(owner.resumeAfterShutdown).toHaveBeenCalledOnce();
  // Everything the attempt had taken is given back, lock and marker included, while the update
  // itself stays pending.
  expect(status.getState()).toMatchObject({ isApplying: false, isUpdatePending: true });
  expect(lock.holder()).toBeNull();
  expect(device.storage.entries.has(ACCOUNT_KEYS.POST_RELOAD)).toBe(false);
  // Every further attempt would darken the screen again.
  await pass(3_600_000);
  expect(device.updater.reloads).toBe(1);

  // One that is given up must not look like one that failed to start.
  expect(device.storage.entries.get(STORAGE_KEYS.PENDING_APPLY_UPDATE_ID)).toBe(OFFER.id);
  // With the package's own version on offer there is nothing left to apply, so applyUpdate() drops
  // the update and the stored id. Were the id kept, the next start would miss that update and
  // count it as failed.
  device.updater.offer = { ...OFFER, version: '1.0.0' };
  await service.applyUpdate();
  expect(device.storage.entries.has(STORAGE_KEYS.PENDING_APPLY_UPDATE_ID)).toBe(false);
});

test('a shutdown that hangs or fails does not keep an update away', async () => {
  for (const trouble of [
    () => new Promise<undefined>(() => undefined),
    () => Promise.reject(new Error('no')),
  ]) {
    // A fresh device for each kind of trouble, so that its reloads are counted from zero.
    device = createMemoryDevice();
    device.updater.offer = OFFER;
    const { owner, coordinator, stop } = start();
    owner.prepareForReload.mockImplementation(trouble);
    await pass(10_000);
    coordinator.tryFlushAtBoundary();
    await pass(10_000);
    expect(device.updater.reloads).toBe(1);
    // The clock runs on into the next round, and would take the timers of this run along.
    stop();
  }
});

test('what was pending at start is applied at once, what this run downloads waits for the end of an item', async () => {
  device.updater.pending = { isAvailable: true, isPending: true, available: OFFER };
  start();
  // No end of an item is reported: at the start there is no picture yet to be interrupted.
  await pass(10_000);
  expect(device.updater.reloads).toBe(1);

  device = createMemoryDevice();
  device.updater.pending = { isAvailable: true, isPending: true, available: OFFER };
  // The server has taken it back.
  device.updater.offer = { ...OFFER, version: '1.0.0' };
  const { status, coordinator } = start();
  await pass(10_000);
  expect(status.getState().isUpdatePending).toBe(false);
  // Downloaded by the run itself, it has to wait for the coordinator, unlike the one that was
  // pending before.
  device.updater.offer = { ...OFFER, id: 'the-mended-one' };
  await pass(60_000);
  expect(coordinator.hasPending).toBe(true);
  expect(device.updater.reloads).toBe(0);
});

test('an update that only repeats the logic of the package is neither downloaded nor applied', async () => {
  // The spaces must not make it a different version: ' 1.0.0 ' still equals the '1.0.0' of the
  // package.
  const repeated = { ...OFFER, version: ' 1.0.0 ' };
  device.updater.offer = repeated;
  device.updater.pending = { isAvailable: true, isPending: true, available: repeated };
  const { status } = start();
  await pass(60_000);
  expect(status.getState()).toMatchObject({ isUpdateAvailable: false, isUpdatePending: false });
  expect(device.updater.reloads).toBe(0);
});

test('a failed download is tried again by itself, also behind a firewall that hides the internet', async () => {
  // The flag shapes the message of the error but must not hold back the attempts: the second fetch
  // succeeds while it is still false.
  device.network.change({ isInternetReachable: false });
  device.updater.offer = OFFER;
  const fetch = vi.spyOn(device.updater, 'fetch').mockRejectedValueOnce(new Error('lost'));
  const { status, service } = start();
  await pass(0);
  expect(status.getState()).toMatchObject({
    updateError: 'Conectado à rede, mas sem acesso à internet. Verifique sua conexão.',
    isUpdatePending: false,
  });
  await pass(36_000);
  expect(fetch).toHaveBeenCalledTimes(2);
  expect(status.getState().isUpdatePending).toBe(true);

  // What went wrong with this one does not hold up the one that the server offers in its place.
  device.updater.offer = { ...OFFER, version: '1.0.0' };
  await service.applyUpdate();
  device.updater.pending = { isAvailable: false, isPending: false };
  device.updater.offer = { ...OFFER, id: 'the-next-one' };
  await pass(30_000);
  expect(fetch).toHaveBeenCalledTimes(3);
});

test('videos stand still for two minutes of a slow download at most', async () => {
  device.updater.offer = OFFER;
  vi.spyOn(device.updater, 'fetch').mockReturnValue(new Promise(() => undefined));
  const { owner, status } = start();
  // The player is released at 120,000 milliseconds, but the download is not given up:
  // isDownloading stays true.
  await pass(119_999);
  expect(owner.setUpdateDownloading).toHaveBeenLastCalledWith(true);
  await pass(1);
  expect(owner.setUpdateDownloading).toHaveBeenLastCalledWith(false);
  expect(status.getState().isDownloading).toBe(true);
});

test('an update waits until a phone has sent its file', async () => {
  const isSending = vi.spyOn(localUploadSession, 'isRunning').mockReturnValue(true);
  device.updater.offer = OFFER;
  start();
  await pass(900_000);
  expect(device.updater.reloads).toBe(0);
  // Nobody reports an end of an item either, so the update has to ask again by itself once the
  // phone is done.
  isSending.mockReturnValue(false);
  await pass(120_000);
  expect(device.updater.reloads).toBe(1);
});

test('an update that another one has kept waiting is applied after it', async () => {
  device.updater.offer = OFFER;
  const { lock, coordinator } = start();
  // Another kind of update holds the lock, so the first end of an item passes unused. The update
  // must survive that and take a later one.
  lock.acquire('native');
  await pass(10_000);
  coordinator.tryFlushAtBoundary();
  await pass(0);
  expect(device.updater.reloads).toBe(0);
  lock.release('native');
  await pass(10_000);
  coordinator.tryFlushAtBoundary();
  await pass(0);
  expect(device.updater.reloads).toBe(1);
});

test('nothing runs on when the last consumer has gone', async () => {
  const { stop } = start();
  await pass(1000);
  stop();
  // A timer left over would keep checking for updates with nobody there to show them.
  expect(vi.getTimerCount()).toBe(0);
});

test('after three updates that failed, also across restarts, there is a pause that a jumping clock cannot stretch', async () => {
  // A new breaker at every call, as after a restart, so the count can come from the storage alone.
  const breaker = () => new UpdateCircuitBreaker({}, device.storage);
  for (const _ of [1, 2, 3]) await breaker().onFailure('did not start');
  expect(await breaker().canExecute()).toMatchObject({ allowed: false, waitTime: 300_000 });
  await pass(300_000);
  expect(await breaker().canExecute()).toEqual({ allowed: true });
  for (const _ of [4, 5]) await breaker().onFailure('did not start');
  // The first pause was 300,000 milliseconds; with two more failures it has doubled.
  expect(await breaker().canExecute()).toMatchObject({ allowed: false, waitTime: 600_000 });
  // The stored failure now lies some 56 years ahead of the clock. Reckoned naively, the pause
  // would last until the clock had caught up.
  vi.setSystemTime(0);
  expect(await breaker().canExecute()).toEqual({ allowed: true });
});

test('the breaker tells how healthy the updates are, and lets an attempt through when told to', async () => {
  // One breaker for the whole test, because getMetrics() and getStatus() answer at once, from what
  // this instance knows.
  const breaker = new UpdateCircuitBreaker({}, device.storage);
  for (const _ of [1, 2]) await breaker.onFailure('did not start');
  expect(breaker.getMetrics()).toMatchObject({
    healthScore: 40,
    recommendations: ['System health is degraded - investigate update infrastructure'],
  });
  await breaker.onFailure('did not start');
  expect(breaker.getStatus()).toMatchObject({ canExecute: false, waitTime: 300_000, isHealthy: false });
  // No time has passed since the pause of 300,000 milliseconds began, so only the order itself can
  // have ended it.
  await breaker.forceExecute();
  expect(await breaker.canExecute()).toEqual({ allowed: true });
});
