import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { MemoryVideoPlayer } from '../../../platform/memory/MemoryPlayers';
import { Showing } from '../Showing';
import { StallWatch } from './StallWatch';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test.each([
  [9.6, 10, true],
  [9.4, 10, false],
  [0, 0, false],
])('a film that stops at %d s of %d is over: %s', async (position, duration, isOver) => {
  const showing = new Showing({ onStart: vi.fn(), onError: vi.fn(), onEnd: vi.fn() });
  const player = new MemoryVideoPlayer();
  showing.show(1, { id: 'a', type: 'video' });
  new StallWatch(showing, vi.fn()).takeOver({ player, source: 'file:///a.mp4', loadAgain: async () => true });
  Object.assign(player, { position, duration, isPlaying: true });
  player.pause();
  await vi.advanceTimersByTimeAsync(1);
  expect(showing.hasEnded).toBe(isOver);
});
