// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { current } from '../../platform/current';
import { soundMix } from '../../services/sound/SoundMix';
import type { MediaSourceItem } from '../../stores/localPlaylistStore';
import { ClockedVideoPlayers, type FilmTrouble } from '../../stores/tv/testing/ClockedVideoPlayers';
import { MediaSlidePlayer } from './MediaSlidePlayer';

let films: ClockedVideoPlayers;

beforeEach(() => {
  vi.useFakeTimers();
  films = new ClockedVideoPlayers();
  // And a moment of the player's own.
  films.duration = 9.9;
  Object.assign(current, { videoPlayers: films });
});
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

const itemOf = (name: string): MediaSourceItem => ({
  id: name,
  uri: `file:///${name}`,
  type: name.endsWith('.mp4') ? 'video' : 'image',
  label: name,
});

/** An owner that plays these files in a loop, and brings a new callback every second. */
function play(names: readonly string[], { active = true } = {}) {
  let index = 0;
  let seconds = 0;
  const turns: number[] = [];
  const onProgress = vi.fn();
  const draw = () => (
    <MediaSlidePlayer
      media={itemOf(names[index] ?? '')}
      imageDurationSeconds={20}
      active={active}
      onProgress={onProgress}
      onAdvance={() => {
        turns.push(seconds);
        index = (index + 1) % names.length;
        drawn.rerender(draw());
      }}
    />
  );
  const drawn = render(draw());
  return {
    ...drawn,
    /** After how many seconds each item has given way. */
    turns,
    onProgress,
    activate: () => {
      active = true;
      drawn.rerender(draw());
    },
    pass: async (length: number) => {
      for (const end = seconds + length; seconds < end;) {
        await act(() => vi.advanceTimersByTimeAsync(1000));
        seconds += 1;
        drawn.rerender(draw());
      }
    },
  };
}

test.each<[string, string[], FilmTrouble | null, number[]]>([
  ['pictures and films', ['a.jpg', 'b.mp4', 'c.jpg'], null, [19, 30, 50]],
  ['a single film, again from its start', ['a.mp4'], null, [10, 20, 30, 40, 50]],
  ['a single picture', ['a.jpg'], null, [19, 39, 59]],
  ['a film that can’t be played', ['a.mp4', 'b.jpg'], 'broken', [1, 21, 23]],
  ['a film that stands still', ['a.mp4', 'b.jpg'], 'stuck', [11, 31, 43]],
  ['a film that never says that it is over', ['a.mp4', 'b.jpg'], 'endless', [12, 32, 44]],
])('%s: each has its turn', async (_, names, trouble, turns) => {
  if (trouble) films.troubles.set('.mp4', trouble);
  const player = play(names);
  await player.pass(60);
  expect(player.turns.slice(0, turns.length)).toEqual(turns);
});

test('a picture gives the decoder free, but only when it can be seen', async () => {
  const { container, pass } = play(['a.mp4', 'b.jpg']);
  await pass(11);
  expect(films.open.size).toBe(1);
  const picture = container.querySelector('img');
  if (!picture) throw new Error('No picture');
  fireEvent.load(picture);
  expect(films.open.size).toBe(0);
});

test('a picture that can’t be shown gives way at once, and the one before it stays until then', async () => {
  const { container, pass, turns } = play(['a.jpg', 'b.jpg']);
  const pictures = () => [...container.querySelectorAll('img')];
  fireEvent.load(pictures()[0] as Element);
  await pass(20);
  const [first, broken] = pictures();
  fireEvent.error(broken as Element);
  await pass(1);
  expect(turns).toEqual([19, 20]);
  expect(pictures()).toEqual([first]);
});

test('only the first picture fades in: over another one it would come out of black', async () => {
  const { container, pass } = play(['a.jpg', 'b.jpg']);
  const newest = () => [...container.querySelectorAll('img')].at(-1);
  expect(newest()?.style.transition).toContain('opacity');
  fireEvent.load(newest() as Element);
  await pass(20);
  expect(newest()?.src).toContain('b.jpg');
  expect(newest()?.style.transition).toBe('');
});

test('the dashboard’s sound holds for films from phones', async () => {
  const { pass } = play(['a.mp4']);
  const heard = () => [...films.open].map(({ heardVolume }) => heardVolume);
  soundMix.set({ muted: false, volume: 0.6 });
  await pass(2);
  expect(heard()).toEqual([0.6]);
  soundMix.set({ muted: true, volume: 0.6 });
  await pass(1);
  expect(heard()).toEqual([0]);
});

test('progress is said of what can be seen, at every showing, and of nothing else', async () => {
  films.troubles.set('.mp4', 'broken');
  const broken = play(['a.mp4', 'b.jpg']);
  await broken.pass(60);
  expect(broken.onProgress).not.toHaveBeenCalled();
  broken.unmount();

  const single = play(['a.jpg']);
  fireEvent.load(single.container.querySelector('img') as Element);
  await single.pass(50);
  expect(single.onProgress).toHaveBeenCalledTimes(3);
});

test.each(['a.mp4', 'a.jpg'])('%s waits for its turn while something else gets ready', async (name) => {
  const { turns, pass, activate } = play([name, 'b.jpg'], { active: false });
  await pass(100);
  expect([turns, films.playing]).toEqual([[], []]);
  activate();
  await pass(25);
  expect(turns).toHaveLength(1);
});
