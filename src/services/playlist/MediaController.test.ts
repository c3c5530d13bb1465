/*
 * Drives a MediaController through playlists, downloads, schedules and key presses on a fake
 * clock, and compares what it announces with expected sequences. The controller gets hand-made
 * collaborators that only record calls or answer with fixed data, so nothing reaches a disk or a
 * network. Ids are single letters, so a playable list reads as a short string such as 'ab', and
 * the records hold the whole history in order, repeats included. Time moves only when a test
 * advances it, so a delayed step or a retry must be waited for explicitly before it is checked.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import type { Media } from '../media/Media';
import { MediaController } from './MediaController';

const NOON = Date.UTC(2026, 0, 5, 12);
const HOUR = 3_600_000;

// The fake clock covers Date as well as timers, so schedule times computed from NOON are exact to
// the millisecond.
beforeEach(() => void vi.useFakeTimers({ now: NOON }));
afterEach(() => void vi.useRealTimers());

/**
 * Without extra fields an item has no local file, so it can't be played until a download or a
 * correction brings one.
 */
const item = (id: string, fields: Partial<Media> = {}): Media => ({
  id,
  type: 'image',
  title: id,
  url: `https://loja.tv/${id}.jpg`,
  isActive: true,
  ...fields,
});
/**
 * The path depends on the id alone. A replaced file therefore keeps the same path, and only
 * downloadSourceUrl tells the new one from the old.
 */
const onDisk = (media: Media): Media => ({
  ...media,
  isDownloaded: true,
  localPath: `file:///${media.id}`,
  downloadSourceUrl: media.url ?? '',
});
const at = (ms: number) => new Date(ms).toISOString();

/** Downloads end when the test lets them. */
function start() {
  // A dash stands for an empty screen. An id appears again when the same item is announced anew.
  const shown: string[] = [];
  const lists: string[] = [];
  // One entry for each request, in order. A list that is complete on disk makes a request too, so
  // the second list is usually found at index 1.
  const downloads: {
    wanted: string[];
    finish(...ids: string[]): Promise<void>;
    lose(id: string): Promise<void>;
    /** Whatever is missing then. */
    end(): Promise<void>;
  }[] = [];
  let correct: (media: Media) => void = () => undefined;
  const stored: string[][] = [];
  const refreshes: string[] = [];
  const controller = new MediaController(
    {
      onMediasUpdated: (medias) => lists.push(medias.map(({ id }) => id).join('')),
      onMediaChanged: (media) => shown.push(media?.id ?? '-'),
    },
    {
      saveCachedMediaList: async (medias) => void stored.push(medias.map(({ id }) => id)),
      ensureAllDownloaded: (medias, onProgress) => {
        // A Map keeps the place of a key that is set again: with 'd' finished before 'c', the
        // report still runs c, d.
        const files = new Map(medias.map((media) => [media.id, media]));
        let end: (medias: Media[]) => void = () => undefined;
        downloads.push({
          wanted: medias.map(({ id }) => id),
          // Puts a bare item in place of the old one, so its path is gone, and reports that
          // without finishing any other.
          async lose(id) {
            files.set(id, item(id, { isDownloaded: false }));
            await this.finish();
          },
          // Reports progress with the whole list, not just the new files, and leaves the request
          // open. Only end() settles it.
          async finish(...ids) {
            for (const id of ids) files.set(id, onDisk(files.get(id) ?? item(id)));
            onProgress?.([...files.values()]);
            // Advancing by zero lets pending promise callbacks run, so the controller has reacted
            // before the test looks.
            await vi.advanceTimersByTimeAsync(0);
          },
          async end() {
            // This calls the variable above, which holds the promise's resolve function by now. A
            // shorthand method creates no name of its own in its body.
            end([...files.values()]);
            await vi.advanceTimersByTimeAsync(0);
          },
        });
        return new Promise((resolve) => (end = resolve));
      },
      invalidateMediaCache: async (mediaId) => mediaId === 'a',
      onFileCorrected(listener) {
        correct = listener;
        return () => undefined;
      },
      // The path differs from the one onDisk gives, which shows whether the controller took over
      // the replaced file.
      getCachedMediaList: async () => [{ ...onDisk(item('a')), localPath: 'file:///new' }],
    },
    { refreshMediasNow: async (reason) => void refreshes.push(reason) },
  );
  return {
    controller,
    shown,
    lists,
    downloads,
    stored,
    refreshes,
    // Looks the listener up at each call, so it doesn't matter when the controller subscribes.
    correct: (media: Media) => correct(media),
  };
}

test('what plays goes on until the first file of the new list is there', async () => {
  const { controller, lists, shown, downloads, stored } = start();
  await controller.setMedias([onDisk(item('a')), onDisk(item('b'))]);
  await controller.setMedias([item('c'), item('d')]);
  expect(lists).toEqual(['ab']);
  expect(stored.at(-1)).toEqual(['c', 'd']);
  // A whole hour without a file neither empties the screen nor moves it on; only the call below
  // brings 'b', from the old list.
  await vi.advanceTimersByTimeAsync(HOUR);
  await controller.nextMedia();
  expect(shown).toEqual(['a', 'b']);

  // Late progress of the former list must not bring that list back.
  await downloads[0]?.finish('a');
  expect(lists).toEqual(['ab']);
  await downloads[1]?.finish('d');
  await downloads[1]?.finish('c');
  expect(lists).toEqual(['ab', 'd', 'cd']);
  expect(shown).toEqual(['a', 'b', 'd']);

  await controller.setMedias([]);
  expect([lists.at(-1), shown.at(-1), stored.at(-1)]).toEqual(['', '-', []]);
});

test('items come and go by their schedules, to the second, and keep their files', async () => {
  const { controller, lists, shown, stored } = start();
  const morning = onDisk(item('m', { scheduleEnd: at(NOON + HOUR) }));
  const evening = onDisk(item('e', { scheduleStart: at(NOON + 2 * HOUR) }));
  await controller.setMedias([morning, evening, onDisk(item('a'))]);
  expect(lists).toEqual(['ma']);
  // The end is exclusive: one millisecond before NOON + HOUR 'm' still counts, and at that instant
  // it is gone.
  await vi.advanceTimersByTimeAsync(HOUR - 1);
  expect(lists).toEqual(['ma']);
  await vi.advanceTimersByTimeAsync(1);
  expect(lists).toEqual(['ma', 'a']);
  await vi.advanceTimersByTimeAsync(HOUR);
  expect(lists).toEqual(['ma', 'a', 'ea']);
  // The item on the screen plays on when others come.
  expect(shown).toEqual(['m', 'a']);
  // Saved once and in full: schedules filter what plays, not what is stored.
  expect(stored).toEqual([['m', 'e', 'a']]);

  const longer = { ...morning, scheduleEnd: at(NOON + 9 * HOUR) };
  await controller.setMedias([longer, evening]);
  expect(lists.at(-1)).toBe('me');
});

test('a replaced item keeps its old file until the new one is there, and is then another one', async () => {
  const { controller, downloads } = start();
  await controller.setMedias([onDisk(item('a'))]);
  await controller.setMedias([item('a', { url: 'https://loja.tv/novo.jpg' })]);
  expect(controller.getMedias()[0]).toMatchObject({ localPath: 'file:///a', isDownloaded: true });
  await downloads[1]?.finish('a');
  expect(controller.getMedias()[0]?.downloadSourceUrl).toBe('https://loja.tv/novo.jpg');
});

test('a file that has vanished is not played until it is back', async () => {
  const { controller, lists, shown, downloads } = start();
  await controller.setMedias([onDisk(item('a'))]);
  await downloads[0]?.lose('a');
  await downloads[0]?.finish('a');
  expect(lists).toEqual(['a', '', 'a']);
  expect(shown).toEqual(['a', '-', 'a']);
});

test('files that didn’t come are asked for again, after pauses that grow, until all are there', async () => {
  const { controller, downloads } = start();
  await controller.setMedias([item('a'), item('b')]);
  const asked: number[] = [];
  // Each round is one second. A new request is noted and ended at once with its files still
  // missing, until the fourth gets them. The pauses double: 30, 60 and 120 seconds give 0, 30, 90,
  // 210.
  for (let second = 0; second <= 300; second += 1) {
    const running = downloads[asked.length];
    if (running) asked.push(second);
    if (asked.length === 4) await running?.finish('a', 'b');
    await running?.end();
    await vi.advanceTimersByTimeAsync(1000);
  }
  expect(asked).toEqual([0, 30, 90, 210]);
});

test('a file that goes missing after all were there is fetched again at the next look', async () => {
  const { controller, downloads, lists, correct } = start();
  await controller.setMedias([onDisk(item('a')), onDisk(item('b'))]);
  await downloads[0]?.end();
  await vi.advanceTimersByTimeAsync(HOUR);
  correct(item('b', { isDownloaded: false }));
  await vi.advanceTimersByTimeAsync(30_000);
  expect(downloads.length).toBe(2);
  await downloads[1]?.finish('b');
  await downloads[1]?.end();
  await vi.advanceTimersByTimeAsync(HOUR);
  expect(lists).toEqual(['ab', 'a', 'ab']);
  expect(downloads.length).toBe(2);
});

test('a file that a player misses is left out at once, also one of a former list', async () => {
  const { controller, lists, correct } = start();
  await controller.setMedias(['a', 'b', 'c'].map((id) => onDisk(item(id))));
  correct(item('a', { isDownloaded: false }));
  await controller.setMedias([item('d')]);
  // 'd' has no file yet, so the old list still plays and the correction must reach it.
  correct(item('b', { isDownloaded: false }));
  correct(onDisk(item('d')));
  expect(lists).toEqual(['abc', 'bc', 'c', 'd']);
});

test('a file is replaced on request while its item plays', async () => {
  const { controller } = start();
  await controller.setMedias([onDisk(item('a')), onDisk(item('b'))]);
  expect(await controller.invalidateMediaCache('b')).toBe(false);
  expect(await controller.invalidateMediaCache('a')).toBe(true);
  expect(controller.getMedias().map(({ localPath }) => localPath)).toEqual(['file:///new', 'file:///b']);
});

test('a shop that opens or closes gets the newest playlist', async () => {
  const { controller, refreshes } = start();
  const opening = { scheduleStart: at(NOON + HOUR), scheduleEnd: at(NOON + 3 * HOUR) };
  await controller.setMedias([onDisk(item('a', opening))]);
  // The clock passes the opening at one hour, then the closing at three. Starting out empty asks
  // for no refresh.
  await vi.advanceTimersByTimeAsync(2 * HOUR);
  expect(refreshes).toEqual(['schedule_empty_to_active']);
  await vi.advanceTimersByTimeAsync(2 * HOUR);
  expect(refreshes).toEqual(['schedule_empty_to_active', 'schedule_active_to_empty']);
});

test('of two lists that come at once, the newer one is fetched and played', async () => {
  const { controller, downloads } = start();
  // Both calls start before either is awaited; the older one must not even request its files.
  await Promise.all([controller.setMedias([item('a')]), controller.setMedias([item('b')])]);
  expect(downloads.map(({ wanted }) => wanted)).toEqual([['b']]);
});

test('several presses of a key are one step, and a clock that is set back stops none', async () => {
  const { controller, shown } = start();
  await controller.setMedias(['a', 'b', 'c'].map((id) => onDisk(item(id))));
  await controller.nextMedia();
  // Only Date jumps back; timers run on. A wait worked out from the difference of two clock
  // readings would last over an hour here.
  vi.setSystemTime(NOON - HOUR);
  await controller.nextMedia();
  // Both presses fall too close to the step before. They are merged into one that comes later, so
  // awaiting them doesn't mean it was taken.
  await controller.nextMedia();
  expect(shown).toEqual(['a', 'b']);
  await vi.advanceTimersByTimeAsync(520);
  expect(shown).toEqual(['a', 'b', 'c']);
  await vi.advanceTimersByTimeAsync(500);
  await controller.nextMedia();
  await vi.advanceTimersByTimeAsync(500);
  await controller.previousMedia();
  // Steps wrap around at both ends: from 'c' on to 'a', and back to 'c'.
  expect(shown).toEqual(['a', 'b', 'c', 'a', 'c']);

  const { controller: alone, shown: again } = start();
  await alone.setMedias([onDisk(item('a'))]);
  await alone.nextMedia();
  // With a single item the step leads to itself, and it is announced again so that it can start
  // over.
  expect(again).toEqual(['a', 'a']);
});

test('a step that waits is taken although a new list comes, unless that has brought another item', async () => {
  const { controller, shown } = start();
  const list = ['a', 'b', 'c', 'd'].map((id) => onDisk(item(id)));
  await controller.setMedias(list);
  await controller.nextMedia();
  // What can't be played ends at once, and nobody asks a second time.
  await controller.nextMedia();
  await controller.setMedias(list);
  await vi.advanceTimersByTimeAsync(520);
  expect(shown).toEqual(['a', 'b', 'c']);
  await controller.nextMedia();
  // Removes the item on the screen, so 'd' moves up. A step still waiting would lead on from 'd'
  // to 'a', and must be dropped.
  await controller.setMedias(list.filter(({ id }) => id !== 'c'));
  await vi.advanceTimersByTimeAsync(520);
  expect(shown).toEqual(['a', 'b', 'c', 'd']);
});

test('of a long list whose first files are on their way, the ones that are there can be skipped to', async () => {
  const { controller, shown } = start();
  await controller.setMedias([onDisk(item('a')), onDisk(item('b'))]);
  expect(controller.skipToNextCached()).toBe(true);
  expect(shown).toEqual(['a', 'b']);
  controller.dispose();
  await controller.nextMedia();
  expect(shown).toEqual(['a', 'b']);
});
