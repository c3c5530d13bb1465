/*
 * Lets a simulated television live through many days on a faked clock, with one trouble from
 * `TROUBLES` each day. Every day has the same course: wait for some hours, let the trouble happen,
 * run on to the next midnight, then compare the state of the screen with that of a healthy one.
 * The day's number alone decides the trouble, its hour and its length, so nothing is random.
 * Without `DAYS` the test is skipped.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { numberedPlaylist } from '../../../simulator/service/media/playlists';
import { Television } from './testing/Television';

const SECOND = 1000;
const MINUTE = 60 * SECOND;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

/** Too long for every run: `DAYS=365 npx vitest run src/stores/tv/year.test.ts` spends the whole year, `FROM=100` less. */
const DAYS = Number(process.env['DAYS'] ?? 0);
/**
 * The first day that is run, counted from 0, while `DAYS` is the end and isn't run itself:
 * `FROM=100 DAYS=101` runs day 100 alone. The faked clock begins at the same moment all the same.
 */
const FROM = Number(process.env['FROM'] ?? 0);

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5) });
  for (const level of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation(() => undefined);
  }
});

afterEach(() => {
  vi.useRealTimers();
});

const cover = (tv: Television) => tv.device.applicationState.change('background');

/** One a day, each for some hours at most: nobody comes to the shop. */
const TROUBLES: Readonly<Record<string, (tv: Television, hours: number) => unknown>> = {
  'another application': cover,
  async 'another application that stays'(tv, hours) {
    tv.device.intents.refusesReturn = true;
    cover(tv);
    await tv.pass(hours * HOUR);
    tv.device.intents.refusesReturn = false;
  },
  async 'a question that nobody answers'(tv) {
    // Imported when the day comes: a static import would hold one copy of the module for the whole
    // run, even if the modules were loaded anew since.
    const { markIntentionalSystemActivity } = await import('../../services/supervision/appLifecycle');
    markIntentionalSystemActivity(5 * MINUTE);
    cover(tv);
  },
  async 'a technician who leaves the settings open'() {
    const { openSystemSettings } = await import('../../services/supervision/systemSettingsLauncher');
    await openSystemSettings();
  },
  async 'a frozen logic'(tv) {
    await tv.freeze(MINUTE);
    await tv.pass(SECOND);
    await tv.freeze(MINUTE);
  },
  'an error that nobody catches': (tv) => tv.device.globalErrors.crash(new Error('quebrou')),
  async 'an error at each start'(tv) {
    // Eight errors here and the nightly reload make the 9 that `isCalm` allows.
    for (let run = 1; run <= 8; run++) {
      tv.device.globalErrors.crash(new Error('quebrou'));
      await tv.pass(MINUTE);
    }
  },
  'a power cut': (tv) => tv.restart(),
  async 'a lost network'(tv, hours) {
    tv.loseNetwork();
    await tv.pass(hours * HOUR);
    tv.findNetwork();
  },
  async 'a failing server'(tv, hours) {
    tv.server.conditions.failWith = 502;
    await tv.pass(hours * HOUR);
    tv.server.recover();
  },
  async 'an internet that flickers'(tv) {
    // The even changes bring the internet back, so the last one, the 100th, leaves it reachable
    // after 1000 seconds.
    for (let change = 1; change <= 100; change++) {
      tv.device.network.change({ isInternetReachable: change % 2 === 0 });
      await tv.pass(10 * SECOND);
    }
  },
  async 'a date that is wrong for a while'(tv, hours) {
    // From 300 days back (1 hour) to 400 days ahead (8 hours); with 4 hours the jump is 0. The
    // second step takes back the first, so that the sum up to midnight is right again.
    const jump = (hours - 4) * 100 * DAY;
    for (const each of [jump, -jump]) {
      vi.setSystemTime(Date.now() + each);
      tv.clockErrorMs += each;
      await tv.pass(HOUR);
    }
  },
  async 'a full disk'(tv, hours) {
    tv.device.files.fillDisk();
    await tv.pass(hours * HOUR);
    tv.device.files.heal();
  },
  'a dark screen': (tv) => tv.device.keepAwake.forget(),
};

test.runIf(DAYS > 0)(
  'with a trouble a day, no screen ever needs a visit',
  async () => {
    const tv = new Television();
    await tv.start();
    await tv.pair();
    const medias = numberedPlaylist(3).map((item) => ({ ...item, displayDuration: 3600 }));
    tv.server.sendPlaylist(tv.state.tvId, { medias });
    const names = Object.keys(TROUBLES);
    for (let day = FROM; day < DAYS; day++) {
      // Taken before anything is waited for. The wait is 11 hours at most and a trouble about 8,
      // which leaves some five hours to recover before the check.
      const midnight = Math.floor(Date.now() / DAY) * DAY;
      // Another hour and another length each time that it comes round.
      await tv.pass(((day * 7) % 12) * HOUR);
      const name = names[day % names.length] ?? '';
      const reloads = tv.reloads;
      // Neither 7 and 12 nor 5 and 8 share a factor, so every hour and every length comes up. Day
      // 9 is the failing server: 63 % 12 starts it at 3 o'clock, and 1 + 45 % 8 lets it last for 6
      // hours.
      await TROUBLES[name]?.(tv, 1 + ((day * 5) % 8));
      await tv.pass(midnight + DAY - Date.now());

      const { authenticated, connected, medias: shown } = tv.state;
      const state = {
        authenticated,
        connected,
        shown: shown.length,
        isInFront: tv.device.applicationState.current === 'active',
        isLit: tv.device.keepAwake.isLit,
        // The nightly one, and at most one for each error.
        isCalm: tv.reloads - reloads <= 9,
      };
      // The message gives the day, which is what `FROM` needs to begin there.
      expect(state, `day ${day}: ${name}`).toEqual({
        authenticated: true,
        connected: true,
        shown: 3,
        isInFront: true,
        isLit: true,
        isCalm: true,
      });
    }
    // Each bad day has cost some features for a day or two, and not for good.
    await tv.pass(2 * DAY);
    expect(tv.device.storage.entries.has('@quenvaris:safe_mode')).toBe(false);
  },
  60 * MINUTE,
);
