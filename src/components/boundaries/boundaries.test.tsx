// @vitest-environment happy-dom
import { act, cleanup, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { current as device } from '../../platform/current';
import { AppErrorBoundary } from './AppErrorBoundary';
import { MediaErrorBoundary } from './MediaErrorBoundary';
import { PlayerRecoveryBoundary } from './PlayerRecoveryBoundary';

beforeEach(() => {
  isBroken = false;
  vi.useFakeTimers();
  // React reports caught errors on the console too, which would bury the test's own output.
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
});
afterEach(() => {
  // Unmounting clears the boundary's pending timer, so it has to come while the fake clock that
  // made the timer is still in place.
  cleanup();
  vi.useRealTimers();
});

/**
 * Read at each draw and not passed as a prop, so a test can break or mend the child without
 * drawing the boundary anew.
 */
let isBroken = false;
function Fragile({ text = 'Oferta' }: { text?: string }) {
  if (isBroken) throw new Error('quebrou');
  return text;
}

/** In steps: what React draws in one of them sets the timers of the next. */
async function pass(ms: number) {
  // A rest counts as a whole step: 700 ms advances the clock by 1000.
  for (let passed = 0; passed < ms; passed += 500) await act(() => vi.advanceTimersByTimeAsync(500));
}

test('what can’t be drawn leaves its neighbours alone and comes back by itself', async () => {
  isBroken = true;
  const reconnect = vi.fn();
  render(
    <>
      <PlayerRecoveryBoundary onForceReconnect={reconnect}>
        <Fragile />
      </PlayerRecoveryBoundary>
      <span>vizinho</span>
    </>,
  );
  expect(screen.getByText('Reconectando... (1/10)')).toBeTruthy();
  expect(screen.getByText('vizinho')).toBeTruthy();
  await pass(1000);
  expect(screen.getByText('Reconectando... (2/10)')).toBeTruthy();

  // Ten retries of at most 5 s each fit in this minute, so the first cycle is used up and its
  // pause has begun.
  await pass(60_000);
  expect(reconnect).toHaveBeenCalled();
  isBroken = false;
  // Longer than both the 5 s limit of a retry and the 10 s pause: whichever timer is running now
  // ends in time.
  await pass(15_000);
  expect(screen.getByText('Oferta')).toBeTruthy();
});

test('the logic restarts when nothing can be drawn, and not for one broken item among others', async () => {
  const playlist = (lap: number, skip: () => void) => (
    <MediaErrorBoundary onSkipMedia={skip}>
      <Fragile text={`volta ${lap}`} />
    </MediaErrorBoundary>
  );
  const { rerender } = render(playlist(0, vi.fn()));
  for (let lap = 1; lap <= 15; lap += 1) {
    isBroken = true;
    rerender(playlist(lap, () => (isBroken = false)));
    // One retry and the 3 s pause take at most 4.5 s, after which the skip mends the child. The
    // remaining 5.5 s outlast pauseMs, so the next failure sets the count of cycles back to 0, and
    // 15 laps never add up to the 10 that reload.
    await pass(10_000);
    expect(screen.getByText(`volta ${lap}`)).toBeTruthy();
  }
  expect(device.updater.reloads).toBe(0);

  isBroken = true;
  // This skip mends nothing, so cycles follow each other without a healthy stretch. Ten of them
  // take at most 45 s.
  rerender(playlist(16, vi.fn()));
  await pass(60_000);
  expect(device.updater.reloads).toBe(1);
});

test('an item that breaks the screen twice is skipped', async () => {
  isBroken = true;
  const skip = vi.fn();
  render(
    <MediaErrorBoundary mediaId="a" mediaTitle="Café" onSkipMedia={skip}>
      <Fragile />
    </MediaErrorBoundary>,
  );
  expect(screen.getByText('Café')).toBeTruthy();
  await pass(1500);
  expect(screen.getByText('Pulando para próxima mídia...')).toBeTruthy();
  expect(skip).not.toHaveBeenCalled();
  // The skip belongs to the end of the pause, not to its beginning.
  await pass(3000);
  expect(skip).toHaveBeenCalledOnce();
});

test('a failure of the whole application is the moment for a newer version', async () => {
  device.updater.offer = { id: 'mended' };
  isBroken = true;
  render(
    <AppErrorBoundary>
      <Fragile />
    </AppErrorBoundary>,
  );
  // Reloads of earlier tests may be in the count, so the test compares with what it finds here.
  // The new one comes at the first failure through resetOnUpdate, without waiting for the retries
  // to be used up.
  const { reloads } = device.updater;
  await pass(1000);
  expect(device.updater.reloads).toBe(reloads + 1);
});
