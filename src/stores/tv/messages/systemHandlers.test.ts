import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { Television } from '../testing/Television';

let tv: Television;
const captureScreen = vi.fn<() => Promise<string>>();

beforeEach(async () => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5) });
  tv = new Television();
  tv.device.nativeServices.provided.PixelCopyScreenshot = { isAvailable: async () => true, captureScreen };
  await tv.start();
  await tv.pair();
});

afterEach(() => {
  vi.useRealTimers();
});

async function command(type: string, data: object): Promise<void> {
  tv.state._handleWebSocketMessage({ type, data });
  await tv.pass(1000);
}

test('a shell command is answered, and refused for as long as no maintenance window is open', async () => {
  const result = async () => {
    await command('tv_op_request', { requestId: 'r1', command: 'getprop' });
    return tv.heard('tv_op_result').at(-1)?.data;
  };
  const refused = { requestId: 'r1', tvId: tv.state.tvId, success: false, exitCode: -1 };
  expect(await result()).toMatchObject({ ...refused, error: 'maintenance_inactive' });
  await command('tv_maintenance_mode', { durationMs: 0 });
  expect(await result()).toMatchObject({ ...refused, error: 'maintenance_inactive' });
  await command('tv_maintenance_mode', {});
  expect(await result()).toMatchObject({ ...refused, error: 'native_module_unavailable' });
});

test('a picture that fails once is taken again and uploaded; one that fails twice is reported', async () => {
  const posts = () =>
    tv.device.server.requests
      .filter(({ url }) => url.includes('/screenshot/'))
      .map(({ url }) => url.split('/').slice(-3).join('/'));
  const { tvId } = tv.state;
  captureScreen.mockRejectedValueOnce(new Error('busy')).mockResolvedValueOnce('AAAA');
  await command('screenshot_request', { requestId: 'r1', tvId: tvId.toUpperCase() });
  expect(posts()).toEqual([`${tvId.toUpperCase()}/screenshot/upload-base64`]);

  captureScreen.mockRejectedValue(new Error('dark'));
  await command('screenshot_request', { requestId: 'r2' });
  await command('screenshot_request', { requestId: 'r3', tvId: 'tv_of_somebody_else' });
  expect(posts().slice(1)).toEqual([`${tvId}/screenshot/report-error`]);
});

test('a sound command is understood beside a text as well as in its data', async () => {
  const { useAudioStore } = await import('../../audioStore');
  await command('audio_control', { action: 'mute' });
  expect(useAudioStore.getState().globalMuted).toBe(true);
  tv.state._handleWebSocketMessage({ type: 'audio_control', data: 'unmute', action: 'unmute' });
  expect(useAudioStore.getState().globalMuted).toBe(false);
});

test('a lock holds over a restart and ends with the word of the dashboard', async () => {
  await command('screen_lock_request', {});
  await tv.restart();
  expect(tv.state.isScreenLocked).toBe(true);
  await command('screen_unlock_request', { tvId: 'tv_of_somebody_else' });
  expect(tv.state.isScreenLocked).toBe(true);
  await command('screen_unlock_request', {});
  expect(tv.state.isScreenLocked).toBe(false);
});
