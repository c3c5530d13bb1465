import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { MainThread } from '../memory/MainThread';
import { ModuleVideoPlayer } from '../memory/ModuleVideoPlayer';
import { VideoPlayerAdapter } from './VideoPlayerAdapter';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function start(source: string | null = null) {
  const thread = new MainThread();
  const open = (address: string) => ({ source: address, duration: 10, trouble: undefined });
  const module = new ModuleVideoPlayer(source, thread, open, () => undefined);
  const player = new VideoPlayerAdapter(module);
  const heard: string[] = [];
  player.on('end', () => void heard.push('end'));
  player.on('status', ({ status }) => void heard.push(status));
  player.on('sourceLoaded', () => void heard.push('loaded'));
  return { thread, module, player, heard };
}

test.each([5, 500])(
  'the newest volume is heard, and then there is peace (busy for %d ms)',
  async (busyMs) => {
    const { thread, module, player } = start('file:///song.mp3');
    player.play();
    await vi.advanceTimersByTimeAsync(1000);
    thread.latencyMs = busyMs;
    for (const volume of [0.1, 0.2, 0.8]) player.volume = volume;
    await vi.advanceTimersByTimeAsync(60);
    player.muted = true;
    player.muted = false;
    player.volume = 0.6;
    await vi.advanceTimersByTimeAsync(5000);
    expect(module.heardVolume).toBe(0.6);
    const post = vi.spyOn(thread, 'post');
    await vi.advanceTimersByTimeAsync(5000);
    expect(post).not.toHaveBeenCalled();
  },
);

test('what the platform says of nothing, and of the source before, isn’t passed on', async () => {
  const { player, heard } = start();
  await vi.advanceTimersByTimeAsync(100);
  await Promise.all([player.replace('file:///a.mp4'), vi.advanceTimersByTimeAsync(100)]);
  expect(heard).toEqual([]);
  player.play();
  await vi.advanceTimersByTimeAsync(10_500);
  expect(heard).toEqual(['loaded', 'readyToPlay', 'end', 'idle']);
  await Promise.all([player.replace(null), vi.advanceTimersByTimeAsync(100)]);
  expect(heard).toHaveLength(4);
});
