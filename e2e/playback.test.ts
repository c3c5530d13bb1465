import { afterEach, expect, test, vi } from 'vitest';

import type { Playlist } from '../simulator/service/media/playlists';
import { sleep } from '../src/lib/sleep';
import { fileOf, shortPlaylist } from './playlists';
import { Television } from './Television';

const IMAGE_SECONDS = 2;
const PATIENCE = { timeout: 20_000 };

const filesOf = (playlist: Playlist) => playlist.map(({ url }) => fileOf(url));

let tv: Television;

afterEach(() => tv.stop());

async function play(playlist: Playlist): Promise<void> {
  const screen = tv.service.pair(await tv.pairingCode());
  if (screen) screen.playlist = playlist;
  await tv.plays();
}

interface ProofOfPlay {
  mediaUrl: string;
  startedAt: string;
  endedAt: string;
  viewTimeSec: number;
  status: string;
}

function proofsOfPlay(): ProofOfPlay[] {
  const { latest } = tv.service.reports.of('/api/metrics/play/batch');
  return [...latest].reverse().flatMap(({ body }) => (body as { events: ProofOfPlay[] }).events);
}

test('a playlist turns over twice, in order, without an empty frame, and its proofs of play are true', async () => {
  const playlist = shortPlaylist(IMAGE_SECONDS);
  const files = filesOf(playlist);
  tv = await Television.start();
  await play(playlist);
  const recording = await tv.record();
  // Two turns, and some more: a busy machine is a little late with every change.
  await sleep(2.2 * (3 * IMAGE_SECONDS + 2 * 8) * 1000);
  const recorded = await recording.stop(files);
  // Whatever was on the screen before the playlist may take its time to go.
  const scenes = recorded.slice(recorded.findIndex(({ file }) => file !== null));

  const first = files.indexOf(scenes[0]?.file ?? '');
  expect(scenes.length).toBeGreaterThanOrEqual(2 * files.length);
  expect(scenes.map(({ file }) => file)).toEqual(scenes.map((_, i) => files[(first + i) % files.length]));

  // They come in batches: those of the first half minute are there.
  const from = (scenes[1]?.from ?? 0) - 500;
  const proofs = proofsOfPlay().filter(({ startedAt }) => Date.parse(startedAt) > from);
  expect(proofs.length).toBeGreaterThanOrEqual(files.length - 1);
  proofs.forEach(({ mediaUrl, startedAt, endedAt, viewTimeSec, status }, i) => {
    const { file, from, to } = scenes[i + 1] ?? { file: null, from: 0, to: 0 };
    expect({ file: fileOf(mediaUrl), status }).toEqual({ file, status: 'completed' });
    const differences = [
      Date.parse(startedAt) - from,
      Date.parse(endedAt) - to,
      viewTimeSec * 1000 - (to - from),
    ];
    expect(Math.max(...differences.map(Math.abs))).toBeLessThan(1000);
  });
}, 90_000);

test('a film that stands still is loaded again, then gets a new player; one that can’t be decoded is tried again, then skipped', async () => {
  const playlist = shortPlaylist(IMAGE_SECONDS, [2, 1]);
  const [film, picture] = filesOf(playlist);
  tv = await Television.start({ hasOwnClock: true });
  await play(playlist);

  const moves = () => tv.film((video) => video.currentTime > 0.2 && video.playbackRate > 0);
  const repaired = async () => {
    // The clock runs ahead only while the film stands: else one that is slow to begin would count as standing, too.
    while (await tv.film((video) => video.playbackRate === 0)) await tv.wait(5);
    await vi.waitUntil(moves, PATIENCE);
  };
  const isSamePlayer = () => tv.film((video) => video.dataset['test'] === 'known');
  await vi.waitUntil(moves, PATIENCE);
  const recording = await tv.record();

  await tv.film((video) => {
    video.dataset['test'] = 'known';
    video.playbackRate = 0;
  });
  await repaired();
  expect(await isSamePlayer()).toBe(true);

  // Loading it again doesn't help this time.
  await tv.film((video) => (video.playbackRate = video.defaultPlaybackRate = 0));
  await repaired();
  expect(await isSamePlayer()).toBe(false);

  const fail = (message: string) =>
    tv.film((video, text) => {
      Object.defineProperty(video, 'error', { configurable: true, value: { message: text } });
      video.dispatchEvent(new Event('error'));
    }, message);
  await fail('MediaCodec init failed');
  await vi.waitUntil(async () => (await tv.film((video) => video.currentTime)) < 0.2, PATIENCE);
  await vi.waitUntil(moves, PATIENCE);
  await fail('PIPELINE_ERROR_DECODE');
  await sleep(500);

  const shown = (await recording.stop([film, picture].map(String))).flatMap(({ file }) => file ?? []);
  expect(shown.filter((file, i) => file !== shown[i - 1])).toEqual([film, picture]);
});
