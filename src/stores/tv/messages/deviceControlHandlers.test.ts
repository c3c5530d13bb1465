import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { Television } from '../testing/Television';

let tv: Television;

beforeEach(async () => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5) });
  tv = new Television();
  await tv.start();
  await tv.pair();
});

afterEach(() => {
  vi.useRealTimers();
});

test('a sound command is understood beside a text as well as in its data', async () => {
  const { useAudioStore } = await import('../../audioStore');
  await tv.command('audio_control', { action: 'mute' });
  expect(useAudioStore.getState().globalMuted).toBe(true);
  tv.server.send(tv.state.tvId, { type: 'audio_control', data: 'unmute', action: 'unmute' });
  await tv.pass(0);
  expect(useAudioStore.getState().globalMuted).toBe(false);
});

test('a lock holds over a restart and ends with the word of the dashboard', async () => {
  await tv.command('screen_lock_request', {});
  await tv.restart();
  expect(tv.state.isScreenLocked).toBe(true);
  await tv.command('screen_unlock_request', { tvId: 'tv_of_somebody_else' });
  expect(tv.state.isScreenLocked).toBe(true);
  await tv.command('screen_unlock_request', {});
  expect(tv.state.isScreenLocked).toBe(false);
});

test('a screen that was off learns at its next login whether it is locked', async () => {
  for (const type of ['screen_lock_request', 'screen_unlock_request']) {
    tv.loseNetwork();
    await tv.command(type, {});
    expect(tv.state.isScreenLocked).toBe(type === 'screen_unlock_request');
    tv.findNetwork();
    await tv.pass(60_000);
    expect(tv.state.isScreenLocked).toBe(type === 'screen_lock_request');
  }
});

test('a lock that came on a wrong date holds a screen without network for its week, and not for years', async () => {
  const DAY = 86_400_000;
  const ahead = 1000 * DAY;
  vi.setSystemTime(Date.now() + ahead);
  tv.clockErrorMs = ahead;
  await tv.restart();
  await tv.command('screen_lock_request', {});
  tv.loseNetwork();
  const isLockedAfter = async (ms: number) => {
    vi.setSystemTime(Date.now() + ms);
    await tv.restart();
    return tv.state.isScreenLocked;
  };
  expect(await isLockedAfter(6 * DAY - ahead)).toBe(true);
  expect(await isLockedAfter(2 * DAY)).toBe(false);
});

test('the picture stays as the dashboard has turned it, and every connection hears how that is', async () => {
  const turn = async (orientation: unknown) => {
    await tv.command('orientation_change_request', { orientation });
    return tv.heard('orientation_change_response').at(-1)?.data;
  };
  const status = () => tv.heard('orientation_status').at(-1)?.data;
  expect(status()).toMatchObject({ current_orientation: 'landscape', is_locked: false });

  const invalid = 'Valid options: portrait, landscape, portrait_inverted, landscape_inverted';
  expect(await turn('upside down')).toMatchObject({
    success: false,
    orientation: 'landscape',
    error: `Invalid orientation: upside down. ${invalid}`,
  });
  // The second comes while the picture turns.
  void tv.command('orientation_change_request', { orientation: 'portrait_inverted' });
  expect(await turn('portrait')).toMatchObject({
    success: true,
    orientation: 'portrait_inverted',
    error: null,
  });
  const [busy] = tv.heard('orientation_change_response').slice(-2);
  expect(busy?.data).toMatchObject({
    error: 'Orientation change already in progress',
    locked_orientation: false,
  });
  const turned = {
    current_orientation: 'portrait_inverted',
    is_locked: true,
    websocket_control_enabled: true,
  };
  expect(status()).toMatchObject(turned);

  const { count } = tv.server.reports.of('orientation_status');
  await tv.restart();
  tv.device.display.resize({ width: 1280, height: 720 });
  tv.server.drop();
  await tv.pass(60_000);
  expect(tv.server.reports.of('orientation_status').count).toBe(count + 2);
  expect(status()).toMatchObject(turned);
  expect(status()).toHaveProperty('dimensions', { width: 1280, height: 720 });
});

test('a picture lies on its side no longer than the disk is busy, also without a network', async () => {
  await tv.command('orientation_change_request', { orientation: 'landscape_inverted' });
  const next = tv.device.restart();
  next.storage.fail('get');
  vi.spyOn(tv.device, 'restart').mockReturnValue(next);
  tv.loseNetwork();
  await tv.restart();
  next.storage.heal();
  await tv.pass(60_000);
  const { useOrientationStore } = await import('../../orientationStore');
  expect(useOrientationStore.getState()).toMatchObject({
    currentOrientation: 'landscape_inverted',
    isLocked: true,
  });
});
