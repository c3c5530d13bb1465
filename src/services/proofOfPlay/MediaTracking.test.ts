/*
 * Plays items under fake time and looks at what reaches the two queues: a proof of play for each
 * showing, and a health event where the time on the screen doesn't match the item. The seconds
 * come from the uptime and the dates from a clock that is passed in, which is why the two are
 * tested apart. The last test runs the sequence monitor alone.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import type { Media } from '../media/Media';
import { MediaTracking } from './MediaTracking';
import { PlaylistSequenceMonitor } from './PlaylistSequenceMonitor';

beforeEach(() => void vi.useFakeTimers({ now: Date.UTC(2026, 0, 5, 12) }));
afterEach(() => void vi.useRealTimers());

const image: Media = {
  id: 'i',
  type: 'image',
  title: 'Café',
  url: 'https://loja.tv/i.jpg',
  displayDuration: 10,
};
const video: Media = { id: 'v', type: 'video', title: 'Pão', url: 'https://loja.tv/v.mp4', duration: 60 };

/**
 * Each call has its own queues and its own monitor, so no test sees the starts of another. `owner`
 * is handed out because the tracking reads it anew at each start and end, and a test can log out
 * in between.
 */
function start(playlist = [image, video], now = Date.now) {
  const plays: object[] = [];
  const health: object[] = [];
  const owner = { tvId: 'tv', userId: 'u', isAuthenticated: true };
  const tracking = new MediaTracking(
    () => playlist,
    owner,
    {
      metrics: { enqueue: (event) => void plays.push(event) },
      health: { enqueue: (event) => void health.push(event) },
    },
    new PlaylistSequenceMonitor(),
    now,
  );
  const show = (media: Media, seconds: number, status: 'auto' | 'error' = 'auto') => {
    tracking.handleMediaStart(media);
    vi.advanceTimersByTime(seconds * 1000);
    tracking.handleMediaEnd(status);
  };
  return { tracking, plays, health, show, owner };
}

test('a showing is one record, with its seconds and what became of it', () => {
  const { tracking, plays, show } = start();
  show(image, 10);
  // The first end has already cleared the tracked item, so this one adds no record.
  tracking.handleMediaEnd('auto');
  expect(plays).toEqual([
    {
      mediaId: 'i',
      mediaTitle: 'Café',
      mediaUrl: 'https://loja.tv/i.jpg',
      startedAt: '2026-01-05T12:00:00.000Z',
      endedAt: '2026-01-05T12:00:10.000Z',
      viewTimeSec: 10,
      status: 'completed',
    },
  ]);
});

// Status and health event are decided apart: 8 of 10 seconds count as completed and are still
// reported as an underrun, while 9 pass without a word. A view time that had to be clamped, here
// 25200 seconds to 20, is reported as that alone, and the status is judged by the clamped value.
test.each<[Media, number, 'auto' | 'error', string, object | null]>([
  [
    image,
    8,
    'auto',
    'completed',
    { eventType: 'playback_underrun', detail: 'cut_short:80%', expectedSec: 10 },
  ],
  [image, 7, 'auto', 'skipped', { eventType: 'playback_underrun', detail: 'cut_short:70%' }],
  [image, 9, 'auto', 'completed', null],
  [{ ...image, displayDuration: 0, duration: 5 }, 5, 'auto', 'completed', null],
  [video, 58, 'auto', 'completed', null],
  [video, 50, 'auto', 'skipped', { eventType: 'video_incomplete', detail: 'cut_short:83%' }],
  [video, 6, 'error', 'error', { eventType: 'video_incomplete', detail: 'error:10%' }],
  [
    image,
    25_200,
    'auto',
    'completed',
    { eventType: 'viewtime_clamped', actualSec: 20, detail: 'measured=25200s' },
  ],
])('%j for %d s, ended as "%s", is %s', (media, seconds, given, status, event) => {
  // The end looks the item up in the playlist by its id, so the list must hold this variant and
  // not the usual image.
  const { plays, health, show } = start([media]);
  show(media, seconds, given);
  expect(plays).toMatchObject([{ status }]);
  expect(health).toMatchObject(event ? [event] : []);
});

// 0.9 seconds are rounded down to 0, and an automatic end that is skipped at 0 returns before the
// record is queued.
test('an item that a restart cuts short at once was no showing', () => {
  const { plays, show } = start();
  show(image, 0.9);
  expect(plays).toEqual([]);
});

test('a showing that ends without a login is reported to nobody, whoever comes next', () => {
  const { tracking, plays, show, owner } = start();
  tracking.handleMediaStart(image);
  owner.isAuthenticated = false;
  tracking.handleMediaEnd('auto');
  vi.advanceTimersByTime(60_000);
  Object.assign(owner, { userId: 'next', isAuthenticated: true });
  // The end without a login has dropped the item as well. Were it still tracked, this call would
  // book it to the next user.
  tracking.handleMediaEnd('auto');
  show(video, 60);
  expect(plays).toMatchObject([{ mediaId: 'v' }]);
});

test('a date that is set during a showing doesn’t change its seconds', () => {
  const { tracking, plays, health } = start();
  tracking.handleMediaStart(image);
  vi.advanceTimersByTime(10_000);
  vi.setSystemTime(0);
  tracking.handleMediaEnd();
  expect(plays).toMatchObject([{ viewTimeSec: 10 }]);
  expect(health).toEqual([]);
});

// The clock is read only at the end, and the start is reckoned back from it: 09:00:00 less the 10
// seconds measured gives 08:59:50. A date noted at the start would still be the unknown one.
test('a proof of play carries the server’s date, also when that becomes known during the showing', () => {
  let isKnown = false;
  const { plays, tracking } = start([image, video], () => (isKnown ? Date.UTC(2026, 6, 1, 9) : 0));
  tracking.handleMediaStart(image);
  vi.advanceTimersByTime(10_000);
  isKnown = true;
  tracking.handleMediaEnd('auto');
  expect(plays).toMatchObject([
    { startedAt: '2026-07-01T08:59:50.000Z', endedAt: '2026-07-01T09:00:00.000Z', viewTimeSec: 10 },
  ]);
});

// One monitor sees all these starts in turn, so each is judged by those before it. Jumping ahead
// from "b" to "d" and beginning again at "a" are both allowed; only "b" after "c" goes back.
test('only a start before its turn is out of order', () => {
  const monitor = new PlaylistSequenceMonitor();
  const observe = (startedId: string, order = ['a', 'b', 'c', 'd']) =>
    monitor.observe({ startedId, order })?.detail ?? null;
  expect(['a', 'b', 'd', 'a', 'c'].map((id) => observe(id))).toEqual([null, null, null, null, null]);
  expect(observe('b')).toBe("out-of-order: 'b' (idx 1) started after 'c' (idx 2)");
  expect(observe('a', ['b', 'a'])).toBeNull();
  // With "b" in two places its id doesn't tell which one has started, so "b" after "c" is in order
  // here, through two full rounds.
  const twice = ['a', 'b', 'c', 'b'];
  expect([...twice, ...twice].map((id) => observe(id, twice))).toEqual(Array(8).fill(null));
});
