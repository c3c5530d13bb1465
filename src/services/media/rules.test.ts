/*
 * Pins down the rules for when an item may play, for how long, and which file it keeps when a new
 * list arrives. The functions under test mostly get their instant as an argument, so the cases sit
 * on exact boundaries without touching the clock. Each case starts from one playable image and
 * changes only the fields it is about.
 */
import { expect, test, vi } from 'vitest';

import type { Media } from './Media';
import { isMediaExpired, isMediaInSchedule, isMediaPlayable, resolveEffectiveDuration } from './playability';
import {
  computeGraceFallback,
  processIncomingMedias,
  selectMediaToPredownload,
} from '../playlist/playlistChanges';

/**
 * A time of day in UTC on 5 January 2026, a Monday, which the weekday cases rely on.
 */
const at = (time: string) => Date.parse(`2026-01-05T${time}Z`);
/**
 * Says nothing of a file: that is enough to be playable, as only an isDownloaded of false forbids
 * it, but it doesn't count as being on disk.
 */
const item = (fields: Partial<Media> = {}): Media => ({
  id: 'a',
  type: 'image',
  title: 'A',
  url: 'https://loja.tv/a.jpg',
  isActive: true,
  ...fields,
});

// A start belongs to the schedule and an end doesn't. With 22:00 to 06:00 the end lies before the
// start, so 12:00 is out and 23:00 is in. At 02:00 UTC it is still 23:00 on Sunday in São Paulo,
// hence day 0. An unreadable start sets no bound.
test.each<[string, Partial<Media>, string, boolean]>([
  ['at its start', { scheduleStart: '2026-01-05T08:00:00Z' }, '08:00:00', true],
  ['at its end', { scheduleEnd: '2026-01-05T08:00:00Z' }, '08:00:00', false],
  [
    'between an end and a later start',
    { scheduleStart: '2026-01-05T22:00:00Z', scheduleEnd: '2026-01-05T06:00:00Z' },
    '12:00:00',
    false,
  ],
  [
    'after the start of a night',
    { scheduleStart: '2026-01-05T22:00:00Z', scheduleEnd: '2026-01-05T06:00:00Z' },
    '23:00:00',
    true,
  ],
  ['with a date that nobody can read', { scheduleStart: 'amanhã' }, '08:00:00', true],
  ['on its weekday, which is Monday', { scheduleDays: [1] }, '08:00:00', true],
  [
    'on its weekday in its zone, where it is Sunday',
    { scheduleDays: [0], scheduleTz: 'America/Sao_Paulo' },
    '02:00:00',
    true,
  ],
  ['in a zone that nobody knows', { scheduleDays: [1], scheduleTz: 'Lua/Mar' }, '02:00:00', true],
])('an item is in its schedule %s: %j at %s is %s', (_, fields, time, isInSchedule) => {
  expect(isMediaInSchedule(item(fields), at(time))).toBe(isInSchedule);
});

test('what is expired, inactive, unfinished or missing is not played', () => {
  const now = at('08:00:00');
  expect(isMediaExpired(item({ expiresAt: '2026-01-05T08:00:00Z' }), now)).toBe(true);
  // Each entry breaks one condition alone, so none can hide behind another.
  const unplayable: Partial<Media>[] = [
    { isActive: false },
    { url: '' },
    { status: 'processing' },
    { isDownloaded: false },
    { expiresAt: '2026-01-05T08:00:00Z' },
  ];
  // A failure here lists the very fields that were wrongly let through.
  expect(unplayable.filter((fields) => isMediaPlayable(item(fields), now))).toEqual([]);
  expect(isMediaPlayable(item({ status: 'ready' }), now)).toBe(true);
});

// A displayDuration of 0 isn't positive, so duration takes over; an image with neither gets the
// default of 20. A video goes by its duration alone, and its displayDuration of 8 is ignored.
test.each<[Partial<Media>, number | undefined]>([
  [{ displayDuration: 8, duration: 5 }, 8],
  [{ displayDuration: 0, duration: 5 }, 5],
  [{}, 20],
  [{ type: 'video', displayDuration: 8 }, undefined],
])('an item with %j is shown for %s seconds', (fields, seconds) => {
  expect(resolveEffectiveDuration(item(fields))).toBe(seconds);
});

test('an item keeps its file whatever the server changes about it, and one without a file says so', () => {
  const onDisk = item({ isDownloaded: true, localPath: 'file:///a' });
  const changed = item({ title: 'B', url: 'https://loja.tv/b.jpg', scheduleEnd: '2026-01-05T20:00:00Z' });
  // Only the first item has a counterpart of the same id in the known list. The second brings its
  // own file along, the third has none from either side.
  const [kept, stored, missing] = processIncomingMedias(
    [changed, { ...onDisk, id: 'b' }, item({ id: 'c' })],
    [onDisk],
  );
  expect(kept).toMatchObject({ ...changed, duration: 20, isDownloaded: true, localPath: 'file:///a' });
  expect([stored?.isDownloaded, missing?.isDownloaded]).toEqual([true, false]);
});

test('while new files are on their way, what is in its schedule or has just left it plays on', () => {
  const onDisk = item({ isDownloaded: true, localPath: 'file:///a' });
  const ended = { ...onDisk, scheduleEnd: '2026-01-05T08:00:00Z' };
  const begun = { ...onDisk, scheduleStart: '2026-01-05T08:00:30Z' };
  const medias = [ended, begun, item(), { ...onDisk, expiresAt: '2026-01-05T08:00:00Z' }];
  // The first item ended 59 seconds ago, within the 60 of grace. The item without a file is left
  // out, and so is the expired one: expiry gets no grace.
  expect(computeGraceFallback(medias, at('08:00:59'), 60_000)).toEqual([ended, begun]);
  // Exactly 60 seconds after its end the grace is over.
  expect(computeGraceFallback(medias, at('08:01:00'), 60_000)).toEqual([begun]);
});

test('what begins within the window is fetched ahead', () => {
  const soon = item({ scheduleStart: '2026-01-05T08:05:00Z' });
  const later = item({ scheduleStart: '2026-01-05T08:05:01Z' });
  const there = item({ isDownloaded: true, localPath: 'file:///a' });
  // The window of 300,000 ms reaches to 08:05:00 inclusive, so one second later is too late.
  expect(selectMediaToPredownload([soon, later, there], at('08:00:00'), 300_000)).toEqual([soon]);
});

test('an instant of the server decides, unless one is given', () => {
  vi.useFakeTimers({ now: at('08:00:00') });
  // No instant is passed, so the current time counts, here an hour past the end.
  expect(isMediaPlayable(item({ scheduleEnd: '2026-01-05T07:00:00Z' }))).toBe(false);
  vi.useRealTimers();
});
