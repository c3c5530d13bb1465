import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';

import { numberedPlaylist } from '../../../simulator/service/media/playlists';
import { Television } from './testing/Television';

const SECOND = 1000;
const MINUTE = 60 * SECOND;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

let tv: Television;
/** What the package's watchdog has heard: whether the player was in front. */
let beats: boolean[];

beforeEach(async () => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5, 12) });
  for (const level of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation(() => undefined);
  }
  tv = new Television();
  beats = [];
  tv.device.nativeServices.provided.AppHeartbeat = {
    beat: async (_at, isInFront) => void beats.push(isInFront),
  };
  await tv.start();
  await tv.pair();
  const medias = numberedPlaylist(3).map((item) => ({ ...item, displayDuration: 600 }));
  tv.server.sendPlaylist(tv.state.tvId, { medias });
  await tv.pass(5 * MINUTE);
});

afterEach(() => {
  vi.useRealTimers();
});

const isInFront = () => tv.device.applicationState.current === 'active';
const cover = () => tv.device.applicationState.change('background');
const uncover = () => tv.device.applicationState.change('active');
const coverForGood = () => {
  tv.device.intents.refusesReturn = true;
  cover();
};
const crash = () => tv.device.globalErrors.crash(new Error('quebrou'));

async function openSettings(): Promise<void> {
  const { openSystemSettings } = await import('../../services/supervision/systemSettingsLauncher');
  expect(await openSystemSettings()).toBe(true);
  expect(isInFront()).toBe(false);
}

async function beAsked(): Promise<void> {
  const { markIntentionalSystemActivity, SYSTEM_QUESTION_MS } =
    await import('../../services/supervision/appLifecycle');
  markIntentionalSystemActivity(SYSTEM_QUESTION_MS);
  cover();
}

async function flickerInternet(): Promise<void> {
  for (let change = 1; change <= 60; change++) {
    tv.device.network.change({ isInternetReachable: change % 2 === 0 });
    await tv.pass(8 * SECOND);
  }
}

/** What can go wrong, how soon it is mended, and how. Nothing is done before `notBefore`. */
const TROUBLES: Readonly<
  Record<string, { happen: () => unknown; notBefore?: number; within: number; isMended: () => boolean }>
> = {
  'another application covers the player': { happen: cover, within: 1, isMended: isInFront },
  'the player starts behind the home screen': {
    async happen() {
      tv = new Television();
      tv.device.applicationState.current = 'background';
      await tv.start();
    },
    within: 1,
    isMended: isInFront,
  },
  'the same, and the system keeps it there for an hour': {
    async happen() {
      tv = new Television();
      tv.device.applicationState.current = 'background';
      tv.device.intents.refusesReturn = true;
      await tv.start();
      await tv.pass(HOUR);
      tv.device.intents.refusesReturn = false;
    },
    within: 6 * MINUTE,
    isMended: () => isInFront() && tv.showsGoodCode,
  },
  'the system refuses its return for an hour': {
    async happen() {
      coverForGood();
      await tv.pass(HOUR);
      tv.device.intents.refusesReturn = false;
    },
    within: 5 * MINUTE,
    isMended: isInFront,
  },
  'nobody answers a question of the system': {
    happen: beAsked,
    notBefore: 5 * MINUTE - 1,
    within: 5 * MINUTE,
    isMended: isInFront,
  },
  'nor one that comes while the player can’t come back anyway': {
    async happen() {
      coverForGood();
      await tv.pass(7 * MINUTE);
      await beAsked();
      tv.device.intents.refusesReturn = false;
    },
    notBefore: 5 * MINUTE - 1,
    within: 5 * MINUTE,
    isMended: () => isInFront() && tv.reloads === 0,
  },
  'a technician leaves the settings open': {
    happen: openSettings,
    notBefore: 15 * MINUTE - 1,
    within: 15 * MINUTE,
    isMended: isInFront,
  },
  'and the system keeps them open': {
    async happen() {
      tv.device.intents.refusesReturn = true;
      await openSettings();
    },
    notBefore: 15 * MINUTE - 1,
    within: 15 * MINUTE,
    isMended: () => tv.device.intents.returns > 0,
  },
  'the logic freezes twice in a row': {
    async happen() {
      await tv.freeze(40 * SECOND);
      await tv.pass(SECOND);
      expect(tv.reloads).toBe(0);
      await tv.freeze(40 * SECOND);
    },
    within: MINUTE,
    isMended: () => tv.reloads === 1,
  },
  'nobody catches an error': { happen: crash, within: MINUTE, isMended: () => tv.reloads === 1 },
  'the same behind something else, where nothing can be restarted': {
    async happen() {
      coverForGood();
      crash();
      await tv.pass(HOUR);
      expect(tv.reloads).toBe(0);
      uncover();
    },
    within: MINUTE,
    isMended: () => tv.reloads === 1,
  },
  'the same, and an update never comes': {
    async happen() {
      tv.device.updater.offer = { id: 'new', createdAt: new Date().toISOString() };
      tv.device.updater.fetch = () => new Promise(() => undefined);
      await tv.pass(MINUTE);
      crash();
    },
    notBefore: 59 * SECOND,
    within: 2 * MINUTE,
    // The new process gets it.
    isMended: () => tv.reloads > 0,
  },
  'restarts don’t help': {
    async happen() {
      for (let run = 1; run <= 5; run++) {
        crash();
        await tv.pass(MINUTE);
      }
    },
    within: 1,
    isMended: () => tv.reloads === 3 && tv.device.storage.entries.has('@quenvaris:safe_mode'),
  },
  'nor does that end by itself': {
    async happen() {
      for (let run = 1; run <= 3 * 60; run++) {
        crash();
        await tv.pass(MINUTE);
      }
    },
    within: 1,
    isMended: () => tv.reloads <= 4 && tv.shown.length === 1,
  },
  'the system forgets to keep the screen lit': {
    happen: () => tv.device.keepAwake.forget(),
    within: 30 * SECOND,
    isMended: () => tv.device.keepAwake.isLit,
  },
  'the package’s watchdog must know who is in front': {
    happen: () => {
      beats = [];
      coverForGood();
    },
    within: 1,
    isMended: () => beats.length === 1 && beats[0] === false,
  },
};

describe('what goes wrong is mended in time, and not too soon', () => {
  test.each(Object.entries(TROUBLES))('%s', async (_name, { happen, notBefore = 0, within, isMended }) => {
    await happen();
    if (notBefore > 0) {
      await tv.pass(notBefore);
      expect(isMended()).toBe(false);
    }
    await tv.pass(within - notBefore);
    expect(isMended()).toBe(true);
  });
});

/** Nothing is wrong with a player through all of these. */
const ORDINARY_LIFE: Readonly<Record<string, () => unknown>> = {
  async 'a film of three hours'() {
    tv.films.duration = 3 * 3600;
    tv.server.sendPlaylist(tv.state.tvId);
    await tv.pass(4 * HOUR);
  },
  async 'a night in which the whole television sleeps'() {
    coverForGood();
    vi.setSystemTime(Date.now() + 9 * HOUR);
    uncover();
  },
  async 'a night in which the system freezes the player'() {
    coverForGood();
    await tv.freeze(9 * HOUR);
    await tv.pass(SECOND);
    uncover();
  },
  async 'a date that jumps by a year, and back'() {
    for (const jump of [365 * DAY, -365 * DAY]) {
      vi.setSystemTime(Date.now() + jump);
      tv.clockErrorMs += jump;
      await tv.pass(HOUR);
    }
  },
  async 'flash that stalls for a minute'() {
    tv.device.storage.hang('get');
    tv.device.storage.hang('set');
    await tv.pass(MINUTE);
    tv.device.storage.heal();
  },
  async 'an installation or a permission that somebody thinks about'() {
    await beAsked();
    await tv.pass(4 * MINUTE);
    uncover();
  },
  async 'a technician in the settings'() {
    await openSettings();
    await tv.pass(14 * MINUTE);
    uncover();
  },
  async 'two short visits to the settings, where nothing runs behind them'() {
    for (let visit = 1; visit <= 2; visit++) {
      await openSettings();
      await tv.freeze(40 * SECOND);
      uncover();
      await tv.pass(SECOND);
    }
  },
};

test.each(Object.entries(ORDINARY_LIFE))('no guard disturbs %s', async (_name, live) => {
  await live();
  await tv.pass(20 * MINUTE);
  expect(tv.reloads).toBe(0);
  expect(isInFront()).toBe(true);
  expect(tv.state).toMatchObject({ connected: true, authenticated: true });
  // Who sleeps may be called, and doesn't hear it.
  if (!tv.device.intents.refusesReturn) expect(tv.device.intents.returns).toBe(0);
});

test('a player that can’t come back is never restarted, and tried for as long as it takes', async () => {
  tv.device.updater.offer = { id: 'new', createdAt: new Date().toISOString() };
  coverForGood();
  await tv.pass(HOUR);
  const { returns } = tv.device.intents;
  await tv.pass(8 * HOUR);
  expect(tv.device.intents.returns).toBeGreaterThan(returns + 90);
  expect(tv.reloads).toBe(0);
  tv.device.intents.refusesReturn = false;
  await tv.pass(5 * MINUTE);
  expect(isInFront()).toBe(true);
});

test('a night in standby, where the processor runs on, shows nothing to anybody', async () => {
  const proofs = () => tv.server.reports.of('/api/metrics/play/batch').latest.length;
  coverForGood();
  // The item that was on the screen.
  await tv.pass(10 * MINUTE);
  const before = proofs();
  await tv.pass(9 * HOUR);
  expect(proofs()).toBe(before);
  uncover();
  await tv.pass(20 * MINUTE);
  expect(proofs()).toBeGreaterThan(before);
  expect(tv.reloads).toBe(0);
  expect(tv.state).toMatchObject({ connected: true, authenticated: true });
  expect(tv.shown).toHaveLength(1);
});

test('a guess at the internet that flickers cuts a good connection once at most, and never that of a code', async () => {
  const connect = vi.spyOn(tv.server, 'connect');
  await flickerInternet();
  expect(connect.mock.calls.length).toBeLessThanOrEqual(1);

  tv.server.remove(tv.state.tvId);
  await tv.pass(2 * MINUTE);
  connect.mockClear();
  await flickerInternet();
  expect(connect).not.toHaveBeenCalled();
  expect(tv.showsGoodCode).toBe(true);
});
