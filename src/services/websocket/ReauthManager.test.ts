import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { ReauthManager } from './ReauthManager';
import { linkedScreen } from './testing/linkedScreen';

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 1) });
});

afterEach(() => {
  vi.useRealTimers();
});

function setUp() {
  const { screen, link, sent } = linkedScreen();
  return { reauth: new ReauthManager(link, screen), screen, link, sent };
}

test('a server that asks gets an introduction at most once in 30 s for each token', async () => {
  const { reauth, screen, link, sent } = setUp();
  const ask = () => reauth.requestReauthenticate('connection_not_authenticated');
  expect(await ask()).toBe(true);
  expect(sent).toMatchObject([
    {
      type: 'authenticate',
      data: { token: 'jwt', tvId: 'tv-1', device_info: { platform: 'tv', features: {}, storage: {} } },
    },
  ]);
  vi.setSystemTime(0);
  await vi.advanceTimersByTimeAsync(29_000);
  expect(await ask()).toBe(false);
  await vi.advanceTimersByTimeAsync(1000);
  expect(await ask()).toBe(true);

  screen.token = 'renewed';
  expect(await ask()).toBe(true);
  reauth.clear();
  link.isConnected = false;
  expect(await ask()).toBe(false);
  link.isConnected = true;
  expect(await ask()).toBe(true);
  expect(sent).toHaveLength(4);
});

test('sends the token that the screen holds once everything is collected, and none that it has lost', async () => {
  const { reauth, screen, sent } = setUp();
  const first = reauth.sendAuthenticateFrame('test');
  screen.token = 'renewed';
  expect(await first).toBe(true);
  expect(sent).toMatchObject([{ data: { token: 'renewed' } }]);
  const second = reauth.sendAuthenticateFrame('test');
  screen.token = null;
  expect(await second).toBe(false);
  expect(sent).toHaveLength(1);
});
