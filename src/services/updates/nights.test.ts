import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { Television } from '../../stores/tv/testing/Television';
import { ACCOUNT_KEYS } from '../persistence/storedKeys';

const HOUR = 3_600_000;
const DAY = 24 * HOUR;

let tv: Television;

beforeEach(async () => {
  vi.useFakeTimers({ now: new Date(2026, 0, 5, 2, 30).getTime() });
  for (const level of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation(() => undefined);
  }
  tv = new Television();
  await tv.start();
  await tv.pair();
});

afterEach(() => {
  vi.useRealTimers();
});

test('new logic waits for whoever answers what a new television is for', async () => {
  tv = new Television({ isNew: true });
  tv.device.updater.offer = { id: 'newer', createdAt: new Date().toISOString(), version: '2.0.1' };
  await tv.start();
  await tv.pass(4 * 60_000);
  expect(tv.text).toContain('Como você quer usar este aplicativo?');
  expect(tv.text).not.toContain('Instalar Agora');
  expect(tv.reloads).toBe(0);
  await tv.pass(4 * 60_000);
  expect(tv.device.updater.updateId).toBe('newer');
  expect(tv.showsGoodCode).toBe(true);
});

test('new logic comes to a screen without an owner when its code is due for another one', async () => {
  tv = new Television();
  await tv.start();
  tv.device.updater.offer = { id: 'newer', createdAt: new Date().toISOString(), version: '2.0.1' };
  for (const _ of ['before the restart', 'after it']) {
    const { pairingCode } = tv.state;
    await tv.pass(4 * 60_000);
    expect(tv.state.pairingCode).toBe(pairingCode);
    await tv.pass(45_000);
    expect(tv.showsGoodCode).toBe(true);
    expect(tv.device.updater.updateId).toBe('newer');
  }
  expect(tv.reloads).toBe(1);
});

test('a television that is switched off at night makes up for its restart in the morning, once', async () => {
  const sleepUntilMorning = async () => {
    tv.device.intents.refusesReturn = true;
    tv.device.applicationState.change('background');
    vi.setSystemTime(Date.now() + 7 * HOUR);
    tv.device.applicationState.change('active');
    await tv.pass(60_000);
  };
  tv.loseNetwork();
  await sleepUntilMorning();
  expect(tv.reloads).toBe(1);
  expect(tv.shown).toHaveLength(1);
  // Each film of a screen without a connection would take it for the first after a restart.
  expect(tv.device.storage.entries.has(ACCOUNT_KEYS.POST_RELOAD)).toBe(false);
  await sleepUntilMorning();
  expect(tv.reloads).toBe(1);
});

test('a restart that never comes leaves a screen that plays and is connected', async () => {
  const reload = vi.spyOn(tv.device.updater, 'reload').mockResolvedValue(undefined);
  await tv.pass(HOUR);
  expect(reload).toHaveBeenCalled();
  expect(tv.state).toMatchObject({ isShuttingDown: false, connected: true, authenticated: true });
  expect(tv.state._rawMedias).toHaveLength(5);
});

test('a store that has stopped answering gets a new process at night', async () => {
  tv.device.storage.hang('get');
  await tv.pass(1.5 * HOUR);
  // The new one has heard of no restart, and has this night's.
  expect(tv.reloads).toBe(2);
  expect(tv.shown).toHaveLength(1);
});

test('a week of nights with an update each leaves nothing behind', async () => {
  const sizes: number[] = [];
  for (let night = 1; night <= 7; night += 1) {
    tv.device.updater.offer = { id: `update-${night}`, version: `2.0.${night}` };
    await tv.pass(HOUR);
    expect(tv.device.updater.updateId).toBe(`update-${night}`);
    // The login's weekly backups have a bound of their own.
    const entries = [...tv.device.storage.entries.keys()].filter((key) => !key.includes(':backup:'));
    sizes.push(entries.length);
    vi.setSystemTime(Date.now() + DAY - HOUR);
  }
  expect(tv.reloads).toBeGreaterThanOrEqual(7);
  expect(sizes.at(-1)).toBeLessThanOrEqual(sizes[2] ?? 0);
  expect(tv.state).toMatchObject({ connected: true, authenticated: true });
}, 60_000);
