/** A week of a shop's radio, held against its rules as a person would check them: with a list of what has played. */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { sleep } from '../../../lib/sleep';
import type { RadioAudioEntry, RadioConfig } from '../programme';
import { buildSchedule } from '../schedule/RadioSchedule';
import { RadioPlayerController } from './RadioPlayerController';

const SECOND = 1000;
const MINUTE = 60 * SECOND;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;
/** A Monday at midnight in the shop, which is three hours behind Greenwich. */
const MONDAY = Date.parse('2026-03-09T03:00Z');

const config: RadioConfig = {
  enabled: true,
  silenceWindows: [
    { start: '21:30', end: '07:00' },
    { weekdays: [6], start: '12:00', end: '15:00' },
  ],
};

const audio = (id: string, typeSlug: string, rules: Partial<RadioAudioEntry> = {}): RadioAudioEntry => ({
  id,
  typeSlug,
  enabled: true,
  ...rules,
});
const audios: RadioAudioEntry[] = [
  audio('samba', 'musica'),
  audio('forró', 'musica'),
  audio('manhã', 'musica', { timeWindows: [{ start: '07:00', end: '11:00' }] }),
  audio('fim de semana', 'musica', { weekdays: [5, 6] }),
  audio('até quinta', 'musica', { dateEnd: '2026-03-12' }),
  audio('a partir de sexta', 'musica', { dateStart: '2026-03-13T12:00:00-03:00' }),
  audio('vinheta', 'vinheta', { frequency: { everyNSongs: 3 } }),
  audio('aviso', 'aviso', { frequency: { everyMinutes: 60 } }),
  audio('promoção', 'promocao', { frequency: { everyMinutes: 25 }, weekdays: [0, 1, 2, 3, 4] }),
  audio('oferta na tela', 'promocao', { linkedMediaId: 'oferta' }),
];

/** The offer is shown for a quarter of an hour, every two hours. */
const OFFER_EVERY = 2 * HOUR;
const OFFER_LASTS = 15 * MINUTE;
const isOfferShown = (at: number) => (at - MONDAY) % OFFER_EVERY < OFFER_LASTS;

const DURATIONS: Readonly<Record<string, number>> = { samba: 201, forró: 187, manhã: 243 };
const durationOf = (id: string, typeSlug: string) =>
  (typeSlug === 'musica' ? (DURATIONS[id] ?? 222) : 20) * SECOND;

interface Play {
  id: string;
  from: number;
  to: number;
}

const isSong = (id: string) => audios.some((each) => each.id === id && each.typeSlug === 'musica');

/** In the words of the owner. */
function songsAt(at: number): string[] {
  const day = Math.floor((at - MONDAY) / DAY);
  const hour = ((at - MONDAY) % DAY) / HOUR;
  if (hour >= 21.5 || hour < 7 || (day === 6 && hour >= 12 && hour < 15)) return [];
  return [
    'samba',
    'forró',
    ...(hour < 11 ? ['manhã'] : []),
    ...(day >= 5 ? ['fim de semana'] : []),
    // A plain date ends at midnight in Greenwich.
    ...(day < 3 || (day === 3 && hour < 21) ? ['até quinta'] : []),
    ...(day > 4 || (day === 4 && hour >= 12) ? ['a partir de sexta'] : []),
  ];
}

/** The spot whose turn it is, after what has played before; null for a song. */
function spotAt(at: number, before: readonly Play[]): string | null {
  const last = before.at(-1);
  if (last && !isSong(last.id) && at - last.to < SECOND) return null;
  const lastOf = (id: string) => before.filter((play) => play.id === id).at(-1)?.from ?? -Infinity;
  // Whoever opens the shop hears music first.
  const openings = before.filter(({ from }, i) => from - (before[i - 1]?.to ?? -Infinity) > SECOND);
  const opening = openings.at(-1)?.from ?? at;
  const isAfterBreak = !last || at - last.to > SECOND;
  const waited = (id: string, minutes: number) => {
    if (isAfterBreak) return false;
    const heard = lastOf(id);
    const wasDueAtOpening = opening - heard >= minutes * MINUTE;
    return at - (wasDueAtOpening ? opening : heard) >= minutes * MINUTE;
  };
  if (waited('aviso', 60)) return 'aviso';
  const day = Math.floor((at - MONDAY) / DAY);
  const showing = Math.floor((at - MONDAY) / OFFER_EVERY) * OFFER_EVERY + MONDAY;
  const promotions = [
    ...(day < 5 && waited('promoção', 25) ? ['promoção'] : []),
    ...(isOfferShown(at) && lastOf('oferta na tela') < showing ? ['oferta na tela'] : []),
  ].sort((a, b) => lastOf(a) - lastOf(b) || 0);
  if (promotions[0]) return promotions[0];
  const songs = before.filter(({ id, from }) => isSong(id) && from > lastOf('vinheta')).length;
  return songs >= 3 ? 'vinheta' : null;
}

beforeEach(() => void vi.useFakeTimers({ now: MONDAY - HOUR }));
afterEach(() => void vi.useRealTimers());

test('every song plays in its hours, every announcement at its time, and nothing twice in a row', async () => {
  const plays: Play[] = [];
  let onAir = '';
  const controller = new RadioPlayerController({
    engine: {
      async play(id, { durationMs }) {
        const from = Date.now();
        await sleep(durationMs ?? 0);
        plays.push({ id, from, to: Date.now() });
        return true;
      },
      stop: async () => undefined,
      getPosition: () => Date.now() / SECOND,
      getDuration: () => 0,
      setVolume: () => undefined,
    },
    resolver: {
      async resolve(id) {
        const { typeSlug = '' } = audios.find((each) => each.id === id) ?? {};
        const levels = { energyStart: [], energyEnd: [], loudnessLufs: null };
        return { path: id, durationMs: durationOf(id, typeSlug), ...levels };
      },
    },
    schedule: () => buildSchedule(config, audios),
    timezone: () => 'America/Sao_Paulo',
    now: () => Date.now(),
    setDuckFactor: () => undefined,
    volume: () => 1,
    onTrackChange: (id) => (onAir = id ?? ''),
    currentVisualMediaId: () => (isOfferShown(Date.now()) ? 'oferta' : 'outra'),
  });
  void controller.start();

  let wrongMinutes = 0;
  await vi.advanceTimersByTimeAsync(HOUR + SECOND);
  for (let minute = 0; minute < 7 * 24 * 60; minute += 1) {
    await vi.advanceTimersByTimeAsync(MINUTE);
    // A song that has begun is played to its end.
    const hasMusic = songsAt(Date.now() - SECOND).length > 0;
    const mayBeEnding = songsAt(Date.now() - 5 * MINUTE).length > 0;
    if (hasMusic ? onAir === '' : onAir !== '' && !mayBeEnding) wrongMinutes += 1;
  }
  void controller.stop();

  expect(wrongMinutes).toBe(0);
  const wrong = plays.filter(({ id, from }, i) => {
    // More than a day's.
    const before = plays.slice(Math.max(0, i - 400), i);
    const spot = spotAt(from, before);
    if (spot !== null || !isSong(id)) return id !== spot;
    const songs = songsAt(from);
    const lastSong = before.filter((play) => isSong(play.id)).at(-1);
    return !songs.includes(id) || (songs.length > 1 && lastSong?.id === id);
  });
  expect(wrong).toEqual([]);
  const heard = new Set(plays.map(({ id }) => id));
  expect(heard.size).toBe(audios.length);
  expect(plays.length).toBeGreaterThan(1500);
}, 60_000);
