import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { createMemoryDevice } from '../../../platform/memory';
import { AudioPlayerEngine } from './AudioPlayerEngine';

const OPTIONS = { crossfadeMs: 300, volume: 0.8, durationMs: null };

let players: ReturnType<typeof createMemoryDevice>['audioPlayers'];
let engine: AudioPlayerEngine;

beforeEach(() => {
  vi.useFakeTimers();
  players = createMemoryDevice().audioPlayers;
  engine = new AudioPlayerEngine(players);
});
afterEach(() => void vi.useRealTimers());

/** Moves the newest player along, as a television does, and says whether the play has settled. */
async function playTo(seconds: number, play: Promise<boolean>): Promise<boolean> {
  const settled = vi.fn();
  void play.then(settled);
  const player = players.created.at(-1);
  if (player) player.position = seconds;
  await vi.advanceTimersByTimeAsync(600);
  return settled.mock.calls.length > 0;
}

test('a track ends just before its last sound, also when the player never tells', async () => {
  const play = engine.play('a', { ...OPTIONS, durationMs: 180_000 });
  expect(await playTo(179.7, play)).toBe(false);
  expect(await playTo(179.75, play)).toBe(true);

  // Nobody knows how long this one is, and it doesn't end.
  const endless = engine.play('b', OPTIONS);
  const [, player] = players.created;
  await vi.advanceTimersByTimeAsync(0);
  if (player) player.duration = 0;
  await vi.advanceTimersByTimeAsync(650_000);
  expect(await playTo(650, endless)).toBe(false);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await endless).toBe(true);
});

test('a new track takes over at once, and no more than two hold a player', async () => {
  const first = engine.play('a', OPTIONS);
  await playTo(5, first);
  const [a] = players.created;
  expect(a?.volume).toBeCloseTo(0.8);
  void engine.play('b', OPTIONS);
  expect(await first).toBe(true);
  const third = engine.play('c', OPTIONS);
  expect(players.created.filter(({ isReleased }) => !isReleased)).toHaveLength(2);

  engine.setVolume(0.4);
  await playTo(5, third);
  expect(players.created.map(({ isReleased }) => isReleased)).toEqual([true, true, false]);
  expect(players.created[2]?.volume).toBeCloseTo(0.4);

  const stopping = engine.stop();
  await vi.advanceTimersByTimeAsync(150);
  expect(players.created[2]?.volume).toBeLessThan(0.4);
  await vi.advanceTimersByTimeAsync(150);
  await stopping;
  expect([players.created[2]?.volume, players.created[2]?.isReleased]).toEqual([0, true]);
});

test('what sounds isn’t cut off by a track that the player refuses, nor by the next one', async () => {
  const first = engine.play('a', OPTIONS);
  await playTo(5, first);
  const refused = engine.play('b', OPTIONS);
  players.created[1]?.fail('Unsupported format');
  expect(await refused).toBe(false);
  void engine.play('c', OPTIONS);
  expect(players.created.map(({ isReleased }) => isReleased)).toEqual([false, true, false]);
});
