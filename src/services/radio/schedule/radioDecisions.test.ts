/*
 * Puts nextAction in one situation after another and compares what it picks, an audio id or null
 * for silence, with what is expected. A Case gives only what matters to it; chosen fills in the
 * rest, builds the schedule with buildSchedule and asks for a single action. Two clocks take part:
 * the local time decides on dates, weekdays and windows, and the uptime measures the pauses
 * between spots. A last test covers reshuffle and audioSetKey.
 */
import { expect, test } from 'vitest';

import type { RadioAudioEntry, RadioConfig } from '../programme';
import { nextAction, type RadioControllerState, reshuffle } from './radioDecisions';
import { audioSetKey, buildSchedule } from './RadioSchedule';

/**
 * On the dates used here this zone is at -03:00, the offset that chosen writes into its times. The
 * two must agree, or each window would be checked at another hour than the case names.
 */
const ZONE = 'America/Sao_Paulo';
/**
 * About 166 minutes, so that even ago(90) stays above zero. A spot that hasn't played counts as 0
 * when spots are sorted, and so comes before those that have.
 */
const UPTIME = 10_000_000;
const MINUTE = 60_000;

const audio = (id: string, rules: Partial<RadioAudioEntry> = {}): RadioAudioEntry => ({
  id,
  typeSlug: 'musica',
  enabled: true,
  ...rules,
});
/**
 * Due at once unless a case enters a last play, since a missing one counts as due.
 */
const spot = (id: string, rules: Partial<RadioAudioEntry> = {}) =>
  audio(id, { typeSlug: 'vinheta', frequency: { everyMinutes: 30 }, ...rules });

interface Case {
  /** Local time. */
  at?: string;
  config?: Partial<RadioConfig>;
  audios: RadioAudioEntry[];
  state?: Partial<RadioControllerState>;
  visible?: string;
}

/** What plays, or null for silence. */
function chosen({ at = '2026-03-11T12:00', config, audios, state, visible }: Case): string | null {
  const schedule = buildSchedule({ enabled: true, ...config }, audios);
  // Books of a radio that has just started; a case replaces whole fields of them, not single
  // entries.
  const books: RadioControllerState = {
    lastPlayedAtMs: {},
    songsSinceInterleave: {},
    shuffleQueue: [],
    lastWasInterleave: false,
    currentAppearanceToken: null,
    narrationAppearance: {},
    ...state,
  };
  // Sixteen characters are a time without seconds: 2026-03-11T12:00 becomes 12:00:00-03:00, which
  // is 15:00 in Greenwich. Longer texts bring their own seconds and milliseconds.
  const now = Date.parse(`${at.length === 16 ? `${at}:00` : at}-03:00`);
  const surroundings = { uptimeMs: UPTIME, currentVisualMediaId: visible ?? null };
  const action = nextAction(schedule, books, now, ZONE, surroundings);
  return action.action === 'silence' ? null : action.audioId;
}

const song = audio('song');
/**
 * It starts later than it ends, so it runs past midnight: 23:30 is minute 1410, not before 1320,
 * and 05:59 is minute 359, still before 360. At 06:00 neither holds.
 */
const night = { silenceWindows: [{ start: '22:00', end: '06:00' }] };
const ago = (minutes: number) => UPTIME - minutes * MINUTE;

// Weekday 0 is Monday, in local time. A plain end date lasts until midnight in Greenwich, which is
// 21:00 here. With both kinds of frequency, nine songs would make the spot due, so the case holds
// only if buildSchedule keeps the minutes alone.
test.each<[string, Case, string | null]>([
  ['switched off', { config: { enabled: false }, audios: [song] }, null],
  ['in the silence of the night', { at: '2026-03-11T23:30', config: night, audios: [song] }, null],
  ['in its last minute', { at: '2026-03-11T05:59', config: night, audios: [song] }, null],
  ['when it is over', { at: '2026-03-11T06:00', config: night, audios: [song] }, 'song'],
  [
    'an empty window',
    {
      at: '2026-03-11T08:00',
      config: { silenceWindows: [{ start: '08:00', end: '08:00' }] },
      audios: [song],
    },
    'song',
  ],
  [
    'a Monday evening that is Tuesday in Greenwich',
    {
      at: '2026-03-09T23:30',
      config: { silenceWindows: [{ weekdays: [0], start: '23:00', end: '24:00' }] },
      audios: [song],
    },
    null,
  ],
  [
    'windows that nobody can read',
    { audios: [audio('a', { timeWindows: [{ start: '8h', end: '20h' }] })] },
    null,
  ],
  [
    'the last millisecond of a plain end date',
    { at: '2026-03-11T20:59:59.999', audios: [audio('a', { dateEnd: '2026-03-11' })] },
    'a',
  ],
  ['the one after it', { at: '2026-03-11T21:00', audios: [audio('a', { dateEnd: '2026-03-11' })] }, null],
  [
    'an end with its time',
    { audios: [audio('a', { dateEnd: '2026-03-11T11:59:59.999-03:00' }), song] },
    'song',
  ],
  ['a date that nobody can read', { audios: [audio('a', { dateStart: 'logo', dateEnd: 'nunca' })] }, 'a'],
  ['a disabled song', { audios: [audio('a', { enabled: false }), song] }, 'song'],
  [
    'the queue before the order of the programme',
    { audios: [song, audio('b')], state: { shuffleQueue: ['gone', 'b', 'song'] } },
    'b',
  ],
  [
    'the most important spot first, however long ago the others played',
    {
      audios: [
        song,
        spot('jingle'),
        spot('offer', { typeSlug: 'promocao' }),
        spot('notice', { typeSlug: 'aviso' }),
      ],
      state: { lastPlayedAtMs: { jingle: ago(90), offer: ago(60), notice: ago(30) } },
    },
    'notice',
  ],
  [
    'among equals the one that waits longest',
    { audios: [song, spot('a'), spot('b')], state: { lastPlayedAtMs: { a: ago(40), b: ago(50) } } },
    'b',
  ],
  ['among equals that never played the first', { audios: [song, spot('b'), spot('a')] }, 'b'],
  [
    'a spot before its time',
    { audios: [song, spot('a')], state: { lastPlayedAtMs: { a: ago(29.9) } } },
    'song',
  ],
  ['a song after a spot', { audios: [song, spot('a')], state: { lastWasInterleave: true } }, 'song'],
  [
    'minutes before songs',
    {
      audios: [song, spot('a', { frequency: { everyMinutes: 30, everyNSongs: 1 } })],
      state: { lastPlayedAtMs: { a: ago(1) }, songsSinceInterleave: { a: 9 } },
    },
    'song',
  ],
  [
    'a spot after so many songs',
    {
      audios: [song, spot('a', { frequency: { everyNSongs: 2 } })],
      state: { songsSinceInterleave: { a: 2 } },
    },
    'a',
  ],
  ['a spot without a frequency', { audios: [song, spot('a', { frequency: null })] }, 'song'],
  ['a spot without any song', { audios: [spot('a')] }, null],
  ['unless its item is shown', { audios: [spot('a', { linkedMediaId: 'm' })], visible: 'm' }, 'a'],
  ['with another item', { audios: [spot('a', { linkedMediaId: 'm' })], visible: 'n' }, null],
  [
    'once for each showing',
    {
      audios: [spot('a', { linkedMediaId: 'm', frequency: null }), song],
      state: { currentAppearanceToken: 'm#3', narrationAppearance: { a: 'm#3' } },
      visible: 'm',
    },
    'song',
  ],
])('%s', (_, situation, expected) => {
  expect(chosen(situation)).toBe(expected);
});

test('shuffles evenly, and knows equal sets of audios whatever their order', () => {
  const orders = new Map<string, number>();
  let seed = 1;
  // A fixed seed gives the same 6000 orders in each run. The product stays far below 2^53, so the
  // remainder is exact. The first two numbers are about 0.00002 and 0.085, both draw index 0, and
  // abc becomes bca.
  const random = () => (seed = (seed * 48_271) % 2_147_483_647) / 2_147_483_647;
  for (let i = 0; i < 6000; i += 1) {
    const order = reshuffle(['a', 'b', 'c'], random).join('');
    orders.set(order, (orders.get(order) ?? 0) + 1);
  }
  expect(orders.size).toBe(6);
  // Six orders in 6000 rounds make 1000 each. Chance alone strays by about 29, so 150 leaves ample
  // room.
  for (const times of orders.values()) expect(Math.abs(times - 1000)).toBeLessThan(150);
  expect(audioSetKey([audio('b'), audio('a'), audio('c')])).toBe('a,b,c');
});
