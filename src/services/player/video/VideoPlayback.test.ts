import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { sleep } from '../../../lib/sleep';
import { createMemoryDevice } from '../../../platform/memory';
import type { Media } from '../../media/Media';
import { ACCOUNT_KEYS } from '../../persistence/storedKeys';
import { SoundMix } from '../../sound/SoundMix';
import { CodecFailureTracker } from '../rescue/codecFailureTracker';
import { FilmRescue } from '../rescue/FilmRescue';
import { LostFilms } from '../rescue/LostFilms';
import { Showing } from '../Showing';
import { AT_REST, type VideoInputs, VideoPlayback } from './VideoPlayback';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const video = (id: string): Media => ({
  id,
  type: 'video',
  url: `https://loja.tv/${id}.mp4`,
  localPath: `file:///${id}.mp4`,
});
const image: Media = { id: 'i', type: 'image', url: 'https://loja.tv/i.jpg', localPath: 'file:///i.jpg' };

/** A screen on which a test shows one item after the other; its film runs by itself. */
function start({ isAfterRestart = false } = {}) {
  const device = createMemoryDevice();
  if (isAfterRestart) device.storage.entries.set(ACCOUNT_KEYS.POST_RELOAD, 'true');
  const heard: string[] = [];
  const showing = new Showing({
    onStart: (options) => void heard.push(options?.forceRefresh ? 'again' : 'start'),
    onEnd: () => void heard.push('end'),
    onError: (reason) => void heard.push(reason),
  });
  const backing = {
    reportUnplayableFile: vi.fn(),
    reportStall: (_: Media | null, detail: string) => void heard.push(detail),
    restart: vi.fn(async (reason: string) => heard.push(reason)),
  };
  const onPicture = vi.fn();
  const onPositionAdvance = vi.fn();
  const sound = new SoundMix();
  let inputs = AT_REST;
  let number = 0;
  const update = async (change: Partial<VideoInputs>) => {
    inputs = { ...inputs, ...change };
    showing.show(number, inputs.media);
    playback.update(inputs);
    await vi.advanceTimersByTimeAsync(0);
  };
  const rescue = new FilmRescue(
    showing,
    () => {
      heard.push('new player');
      playback.dispose();
      playback = mount();
      void update({});
      return true;
    },
    backing,
    new LostFilms(device.storage),
    new CodecFailureTracker(),
  );
  const mount = () =>
    new VideoPlayback(
      showing,
      rescue,
      { onPicture, onPositionAdvance, onDecoderReleased: () => void heard.push('released') },
      { players: device.videoPlayers, storage: device.storage, sound: sound.soundOf('playlist') },
    );
  let playback = mount();
  const newestPlayer = () => {
    const player = device.videoPlayers.created.at(-1);
    if (!player) throw new Error('No player');
    return player;
  };
  return {
    heard,
    /** The first one; see `newestPlayer`. */
    player: newestPlayer(),
    newestPlayer,
    backing,
    sound,
    onPicture,
    onPositionAdvance,
    update,
    show: (media: Media, more: Partial<VideoInputs> = {}) => {
      number += 1;
      return update({ media, source: media.localPath ?? null, ...more });
    },
    /** A film gets no further than `stuckAt`. */
    pass: async (seconds: number, stuckAt = Infinity) => {
      for (let second = 0; second < seconds; second++) {
        const player = newestPlayer();
        if (player.isPlaying && player.position < stuckAt) {
          player.position += 1;
          if (player.position >= player.duration) player.finish();
        }
        await vi.advanceTimersByTimeAsync(1000);
      }
    },
  };
}

test('one player shows one video after the other, each once, from its start', async () => {
  const { show, pass, heard, player } = start();
  await show(video('a'));
  expect(player).toMatchObject({ source: 'file:///a.mp4', isPlaying: true });
  await pass(10);
  await show(video('b'));
  await pass(10);
  await show(image);
  expect(player.isPlaying).toBe(false);
  await pass(5);
  const replace = vi.spyOn(player, 'replace');
  await show(video('b'));
  expect(player).toMatchObject({ position: 0, isPlaying: true });
  // It stands in the player already.
  expect(replace).not.toHaveBeenCalled();
  expect(heard).toEqual(['start', 'end', 'start', 'end', 'start']);
});

test('the first film after a restart begins a little later, and only once', async () => {
  const { show, update, pass, player } = start({ isAfterRestart: true });
  await show(video('a'), { isHeld: true });
  await update({ isHeld: false });
  await pass(1);
  expect(player.source).toBeNull();
  await pass(4);
  expect(player).toMatchObject({ source: 'file:///a.mp4', isPlaying: true, position: 3 });
});

test('what covers a film stays until that can be seen, but not for long', async () => {
  const { show, pass, player, onPicture } = start();
  await show(image, { preload: video('a') });
  await pass(2);
  expect(onPicture).not.toHaveBeenCalled();
  await show(video('a'));
  expect(onPicture).toHaveBeenCalledOnce();

  player.isVisible = false;
  await show(video('b'));
  expect(player.isPlaying).toBe(true);
  expect(onPicture).toHaveBeenCalledOnce();
  await pass(1);
  expect(onPicture).toHaveBeenCalledTimes(2);
});

test('a single video loops, and each round is a showing, however short', async () => {
  const { show, pass, heard } = start();
  await show(video('a'), { isSingleVideo: true });
  await pass(40);
  expect(heard).toEqual(['start', 'again', 'again', 'again', 'again']);
});

test('a film that gets other facts while it plays goes on; one that follows itself plays again from its start', async () => {
  const { show, update, pass, heard, player } = start();
  await show(video('a'));
  const replace = vi.spyOn(player, 'replace');
  await pass(3);
  await update({ media: { ...video('a'), displayDuration: 5 } });
  await pass(7);
  expect(heard).toEqual(['start', 'end']);

  await show(video('a'));
  expect(player).toMatchObject({ position: 0, isPlaying: true });
  expect(replace).not.toHaveBeenCalled();
  await pass(4);
  // Begun anew before its end: it may have lost its decoder.
  await show(video('a'));
  expect(replace).toHaveBeenCalledOnce();
  await pass(10);
  expect(heard).toEqual(['start', 'end', 'start', 'start', 'end']);
});

test('a new file under the old name is played: at once when its film is alone, else when its turn comes', async () => {
  const { show, update, pass, player } = start();
  const replace = vi.spyOn(player, 'replace');
  const replaced = { ...video('a'), fileSize: 7 };
  await show(video('a'), { isSingleVideo: true });
  await update({ media: replaced });
  await update({ media: { ...replaced, title: 'Pão' } });
  expect(replace).toHaveBeenCalledTimes(2);

  await update({ isSingleVideo: false });
  await update({ media: video('a') });
  expect(replace).toHaveBeenCalledTimes(2);
  await pass(10);
  await show(image);
  await show(video('a'));
  expect(replace).toHaveBeenCalledTimes(3);
});

test('a video that waits for its file shows as soon as that is there', async () => {
  const { show, update, player } = start();
  await show(video('a'), { source: null });
  expect(player.source).toBeNull();
  await update({ source: 'file:///a.mp4' });
  expect(player.isPlaying).toBe(true);
});

test('a film that stands still is loaded again, then gets a new player, then makes way; from then on at once', async () => {
  const { show, pass, heard, player, backing } = start();
  await show(video('a'));
  const replace = vi.spyOn(player, 'replace');
  await pass(20, 4);
  expect(replace.mock.calls).toEqual([[null], ['file:///a.mp4']]);
  expect(heard).toEqual(['start', 'start']);
  await pass(40, 4);
  expect(heard).toEqual([
    'start',
    'start',
    'new player',
    'start',
    'recovery exhausted (consecutive=1)',
    'Video stuck',
    'end',
  ]);

  heard.length = 0;
  await show(video('a'));
  await pass(20, 4);
  expect(heard).toEqual(['start', 'Video stuck', 'end']);
  await show(video('a'));
  await pass(10);
  // It has played to its end: it gets all the help again.
  await show(video('a'));
  await pass(40, 4);
  expect(heard.slice(-2)).toEqual(['new player', 'start']);
  expect(backing.restart).not.toHaveBeenCalled();
});

test('a film that gets past the place where it stood has been helped', async () => {
  const { show, pass, heard } = start();
  await show(video('a'));
  for (const stuckAt of [2, 4, 6]) await pass(20, stuckAt);
  await pass(10);
  expect(heard).toEqual(['start', 'start', 'start', 'start', 'end']);
});

test('a picture that never moves costs one restart of the logic, and never another', async () => {
  const { show, pass, heard, backing } = start();
  for (let lap = 0; lap < 20; lap++) {
    await show(video('a'));
    await pass(90, 0);
  }
  expect(backing.restart).toHaveBeenCalledExactlyOnceWith('codec_death_spiral', 'MediaScreenContainer');
  expect(heard.filter((word) => word === 'new player')).toHaveLength(1);
  expect(heard.filter((word) => word === 'end')).toHaveLength(20);
});

test.each([false, true])(
  'a film that stands at its end and says that it plays is over (alone: %s)',
  async (isSingleVideo) => {
    const { show, pass, heard, player } = start();
    vi.spyOn(player, 'finish').mockImplementation(() => undefined);
    await show(video('a'), { isSingleVideo });
    await pass(14, 10);
    expect(heard).toEqual(['start', isSingleVideo ? 'again' : 'end']);
    if (isSingleVideo) expect(player.position).toBeLessThan(3);
  },
);

test('a film that never loads ends, and a player that never answers is replaced', async () => {
  const { show, pass, heard, player } = start();
  vi.spyOn(player, 'replace').mockReturnValue(new Promise(() => undefined));
  for (let item = 0; item < 5; item++) {
    await show(video(`v${item}`));
    await pass(15);
  }
  expect(heard.filter((word) => word === 'end')).toHaveLength(5);
  expect(heard).toContain('Video load timeout (12000ms)');
  expect(heard.filter((word) => word === 'new player')).toHaveLength(1);
});

test('a decoder that fails is freed, then the logic restarts; the video at fault ends like any other', async () => {
  const { show, pass, heard, player, backing } = start();
  const fail = async () => {
    player.fail('MediaCodec init failed');
    await pass(1);
  };
  await show(video('a'));
  await fail();
  expect(player.isPlaying).toBe(true);
  await fail();
  expect(heard).toContain('codec_failure:sustained:2');
  expect(backing.restart).not.toHaveBeenCalled();
  await fail();
  expect(backing.restart).toHaveBeenCalledExactlyOnceWith('codec_failure_persistent', 'VideoEventListeners');
  expect(heard.slice(-2)).toEqual(['Video error: MediaCodec init failed', 'end']);

  await show(video('a'));
  await fail();
  expect(backing.restart).toHaveBeenCalledOnce();
  expect(heard.slice(-2)).toEqual(['Video error: MediaCodec init failed', 'end']);
});

test('a video that can’t be opened ends once, and its file is reported', async () => {
  const { show, pass, heard, player, backing } = start();
  await show(video('a'));
  player.fail('DEMUXER_ERROR');
  player.fail('DEMUXER_ERROR');
  await pass(1);
  expect(heard.filter((word) => word === 'end')).toHaveLength(1);
  expect(backing.reportUnplayableFile).toHaveBeenCalledExactlyOnceWith(video('a'));
});

test('an error of the next video leaves the image alone that is on the screen', async () => {
  const { show, pass, heard, player } = start();
  await show(image, { preload: video('b') });
  await pass(2);
  expect(player).toMatchObject({ source: 'file:///b.mp4', isPlaying: false });
  player.fail('broken');
  await pass(1);
  expect(player.source).toBeNull();
  expect(heard).toEqual([]);
});

test.each([
  [true, ['start']],
  [false, ['start', 'Unsupported video tracks', 'end']],
])('a film beyond the device’s word plays when it has a picture (%s)', async (isVisible, expected) => {
  const { show, update, pass, heard, player } = start();
  Object.assign(player, { loadsAtOnce: false, isVisible });
  await show(image, { preload: video('a') });
  await pass(2);
  player.load(10, false);
  await pass(1);
  await show(video('a'));
  await pass(2);
  // The owner takes the image away.
  await update({ isSingleVideo: true });
  await pass(2);
  expect(heard).toEqual(expected);
});

test('a film beyond the device’s word may take a moment for its picture', async () => {
  const { show, pass, heard, player } = start();
  Object.assign(player, { loadsAtOnce: false, isVisible: false });
  await show(image, { preload: video('a') });
  await pass(2);
  player.load(10, false);
  await pass(1);
  await show(video('a'));
  await vi.advanceTimersByTimeAsync(800);
  player['emit']('picture', undefined);
  await pass(5);
  expect(heard).toEqual(['start']);
});

test('what is held neither plays nor ends, and goes on afterwards', async () => {
  const { show, update, pass, heard, player } = start();
  await show(video('a'));
  await pass(3);
  await update({ isOTADownloading: true });
  await pass(60);
  await update({ isOTADownloading: false, isHeld: true });
  await pass(60);
  expect(player).toMatchObject({ isPlaying: false, position: 3 });
  await update({ isHeld: false });
  await pass(7);
  expect(heard).toEqual(['start', 'start', 'end']);
});

test('a film that was held is watched again afterwards', async () => {
  const { show, update, pass, heard, onPositionAdvance } = start();
  await show(video('a'));
  await pass(3);
  await update({ isHeld: true });
  await pass(60);
  await update({ isHeld: false });
  onPositionAdvance.mockClear();
  await pass(5);
  expect(onPositionAdvance).toHaveBeenCalled();
  await pass(12, 8);
  expect(heard).toEqual(['start', 'start', 'start']);
});

test('the sound follows the dashboard and the radio', async () => {
  const { player, sound } = start();
  sound.set({ muted: false, volume: 0.8 });
  sound.setRadioDuckFactor(0.5);
  expect(player).toMatchObject({ volume: 0.4, muted: false });
  sound.set({ muted: true, volume: 0.8 });
  sound.setRadioDuckFactor(1);
  expect(player).toMatchObject({ volume: 0.8, muted: true });
});

test('a shutdown gets the decoder, and when no restart follows the video is there again', async () => {
  const { show, update, heard, player } = start();
  await show(video('a'));
  await update({ isShuttingDown: true });
  expect(player.source).toBeNull();
  expect(heard).toContain('released');
  await update({ isShuttingDown: false });
  expect(player).toMatchObject({ source: 'file:///a.mp4', isPlaying: true });
});

test('a film that was about to load leaves the decoder to a stick, and comes when that doesn’t need it', async () => {
  const { show, update, pass, player } = start({ isAfterRestart: true });
  await show(video('a'));
  await update({ isDecoderLent: true });
  await pass(4);
  expect(player.source).toBeNull();
  await update({ isDecoderLent: false });
  await pass(1);
  expect(player).toMatchObject({ source: 'file:///a.mp4', isPlaying: true });
});

test('a shutdown takes away what was being made ready, too', async () => {
  const { show, update, pass, player } = start();
  const replace = player.replace.bind(player);
  vi.spyOn(player, 'replace').mockImplementation(async (source) => {
    await replace(source);
    await sleep(source === null ? 0 : 500);
  });
  await show(image, { preload: video('a') });
  await pass(1);
  await update({ isShuttingDown: true });
  await pass(1);
  await update({ isShuttingDown: false, preload: null });
  await show(video('a'));
  await pass(1);
  expect(player).toMatchObject({ source: 'file:///a.mp4', isPlaying: true });
});
