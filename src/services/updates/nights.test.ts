import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { Television } from '../../stores/tv/testing/Television';

const NIGHT = new Date(2026, 0, 5, 2, 59).getTime();

let tv: Television;

beforeEach(async () => {
  vi.useFakeTimers({ now: NIGHT });
  tv = new Television();
  await tv.start();
  await tv.pair();
});

afterEach(() => {
  vi.useRealTimers();
});

/** The part of the application core that keeps the logic new. */
async function runUpdates() {
  const { updateManagerRuntime } = await import('./updateManagerRuntime');
  const { scheduledReloadServiceLifecycle } = await import('../scheduledReloadServiceLifecycle');
  const service = await import('../restart/scheduledReloadService');
  const { pendingReloadCoordinator } = await import('../restart/PendingReloadCoordinator');
  updateManagerRuntime.registerConsumer();
  scheduledReloadServiceLifecycle.registerConsumer();
  await tv.pass(0);
  return {
    /** What the media screen does at the end of an item. */
    endItem: () => {
      if (service.shouldTriggerReload()) void service.triggerScheduledReload();
      else pendingReloadCoordinator.tryFlushAtBoundary();
    },
  };
}

test('a restart that never comes leaves a screen that plays and is connected', async () => {
  for (const offer of [null, { id: 'new', version: '2.0.0' }]) {
    tv.device.updater.offer = offer;
    const { endItem } = await runUpdates();
    await tv.pass(61_000);
    endItem();
    await tv.pass(12_000);
    expect(tv.device.updater.reloads).toBe(1);
    expect(tv.state).toMatchObject({ isShuttingDown: true, connected: false });
    await tv.pass(30_000);
    expect(tv.state).toMatchObject({ isShuttingDown: false, connected: true, authenticated: true });
    expect(tv.state._rawMedias).toHaveLength(5);
    await tv.restart();
    vi.setSystemTime(NIGHT + 12 * 3_600_000);
  }
});

test('thirty nights with an update each leave nothing behind', async () => {
  const sizes: number[] = [];
  for (let night = 1; night <= 30; night += 1) {
    vi.setSystemTime(NIGHT + night * 86_400_000);
    const { endItem } = await runUpdates();
    const update = { id: `update-${String(night).padStart(2, '0')}`, version: `2.0.${night}` };
    tv.device.updater.offer = update;
    await tv.pass(45_000);
    endItem();
    await tv.pass(12_000);
    expect(tv.device.updater.reloads).toBe(1);
    await tv.restart();
    Object.assign(tv.device.updater, { updateId: update.id, isEmbeddedLaunch: false });
    // The login's weekly backups have a bound of their own.
    const entries = [...tv.device.storage.entries.keys()].filter((key) => !key.includes(':backup:'));
    sizes.push(entries.length);
  }
  expect(sizes.at(-1)).toBeLessThanOrEqual(sizes[2] ?? 0);
  expect(tv.state).toMatchObject({ connected: true, authenticated: true });
}, 60_000);
