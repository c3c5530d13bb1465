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

test('a picture that fails once is taken again and uploaded; one that fails twice is reported', async () => {
  const posts = () =>
    tv.device.server.requests
      .filter(({ url }) => url.includes('/screenshot/'))
      .map(({ url }) => url.split('/').slice(-3).join('/'));
  const { tvId } = tv.state;
  captureScreen.mockRejectedValueOnce(new Error('busy')).mockResolvedValueOnce('AAAA');
  await tv.command('screenshot_request', { requestId: 'r1', tvId: tvId.toUpperCase() });
  expect(posts()).toEqual([`${tvId.toUpperCase()}/screenshot/upload-base64`]);

  captureScreen.mockRejectedValue(new Error('dark'));
  await tv.command('screenshot_request', { requestId: 'r2' });
  await tv.command('screenshot_request', { requestId: 'r3', tvId: 'tv_of_somebody_else' });
  expect(posts().slice(1)).toEqual([`${tvId}/screenshot/report-error`]);
});

test('a dashboard gets its answers also while something lies in front of the player', async () => {
  tv.device.intents.refusesReturn = true;
  tv.device.applicationState.change('background');
  captureScreen.mockReset().mockRejectedValueOnce(new Error('busy')).mockResolvedValueOnce('AAAA');
  await tv.command('screenshot_request', { requestId: 'r1' });
  await tv.command('orientation_change_request', { orientation: 'portrait' });
  expect(tv.device.server.requests.some(({ url }) => url.endsWith('/screenshot/upload-base64'))).toBe(true);
  expect(tv.heard('orientation_change_response').at(-1)).toMatchObject({ data: { success: true } });
});
