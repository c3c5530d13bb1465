/** A television deletes its whole key-value store when it can't open that at once. */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { LOCAL_MEDIA_DIR } from '../../services/localUpload/mediaPersister';
import { Television } from './testing/Television';

const MINUTE = 60_000;

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5, 12) });
  for (const level of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation(() => undefined);
  }
});

afterEach(() => {
  vi.useRealTimers();
});

test('a paired screen without a network plays on', async () => {
  const tv = new Television();
  await tv.start();
  await tv.pair();
  await tv.pass(MINUTE);
  tv.loseNetwork();
  tv.device.storage.entries.clear();
  await tv.restart();
  expect(tv.state).toMatchObject({ authenticated: true });
  expect(tv.state.medias).toHaveLength(5);
  expect(tv.shown).toHaveLength(1);
  await tv.pass(60 * MINUTE);
  expect(tv.shown).toHaveLength(1);
});

/** Without an account, and with a picture from a phone. */
async function startOwnScreen(): Promise<Television> {
  const tv = new Television({ isNew: true });
  tv.device.storage.entries.set('@quenvaris:app_mode', 'local');
  tv.device.files.put(`${LOCAL_MEDIA_DIR}oferta.jpg`, 'JPEG');
  await tv.start();
  return tv;
}

test('a screen without an account still plays what phones have sent', async () => {
  const tv = await startOwnScreen();
  await tv.pass(10 * MINUTE);
  expect(tv.shown).toEqual([`${LOCAL_MEDIA_DIR}oferta.jpg`]);
  tv.device.storage.entries.clear();
  await tv.restart();
  await tv.pass(10 * MINUTE);
  expect(tv.shown).toEqual([`${LOCAL_MEDIA_DIR}oferta.jpg`]);
  await tv.restart();
  await tv.pass(10 * MINUTE);
  expect(tv.shown).toEqual([`${LOCAL_MEDIA_DIR}oferta.jpg`]);
});

test.each(['fail', 'hang'] as const)(
  'a screen without an account is one also when its key store %ss then',
  async (trouble) => {
    const tv = await startOwnScreen();
    tv.device.storage.entries.clear();
    const next = tv.device.restart();
    next.secureStorage[trouble]('get');
    vi.spyOn(tv.device, 'restart').mockReturnValue(next);
    for (const _ of ['with the trouble', 'after it']) {
      await tv.restart();
      await tv.pass(5 * MINUTE);
      expect(tv.shown).toEqual([`${LOCAL_MEDIA_DIR}oferta.jpg`]);
      next.secureStorage.heal();
    }
  },
);

test('a screen without an account asks nobody what it is for when no place answers', async () => {
  const tv = await startOwnScreen();
  tv.device.storage.entries.clear();
  const next = tv.device.restart();
  next.secureStorage.fail('get');
  for (const call of ['info', 'readText'] as const) next.files.fail(call);
  vi.spyOn(tv.device, 'restart').mockReturnValue(next);
  await tv.restart();
  await tv.pass(10 * MINUTE);
  next.secureStorage.heal();
  next.files.heal();
  await tv.restart();
  expect(tv.shown).toEqual([`${LOCAL_MEDIA_DIR}oferta.jpg`]);
});

test.each([
  [
    'was removed just before a power cut',
    async (tv: Television) => {
      tv.device.storage.fail('set', { only: '@quenvaris:app_mode' });
      tv.server.remove(tv.state.tvId);
      await tv.pass(MINUTE);
    },
  ],
  [
    'has lost first its storage and then its login',
    async (tv: Television) => {
      tv.device.storage.entries.clear();
      await tv.restart();
      vi.spyOn(tv.server.screens, 'recover').mockReturnValue(null);
      Object.assign(tv.server.conditions, { refusesAccessTokens: true, refusesRefreshTokens: true });
      await tv.pass(10 * MINUTE);
    },
  ],
])('a screen that %s waits with its code, though phones have once sent pictures', async (_, strike) => {
  const tv = new Television();
  await tv.start();
  await tv.pair();
  await tv.pass(MINUTE);
  tv.device.files.put(`${LOCAL_MEDIA_DIR}oferta.jpg`, 'JPEG');
  await strike(tv);
  expect(tv.state.authenticated).toBe(false);
  await tv.restart();
  await tv.pass(MINUTE);
  expect(tv.showsGoodCode).toBe(true);
});

test('a screen that hangs upright still does', async () => {
  const tv = new Television();
  await tv.start();
  await tv.pair();
  tv.server.send(tv.state.tvId, { type: 'orientation_change_request', data: { orientation: 'portrait' } });
  await tv.pass(MINUTE);
  tv.loseNetwork();
  tv.device.storage.entries.clear();
  await tv.restart();
  const { useOrientationStore } = await import('../orientationStore');
  expect(useOrientationStore.getState()).toMatchObject({ currentOrientation: 'portrait', isLocked: true });
});

async function startWithPrices(): Promise<Television> {
  const tv = new Television();
  await tv.start();
  await tv.pair();
  tv.server.send(tv.state.tvId, { type: 'config_mode_changed', data: { newMode: 'price_table' } });
  await tv.pass(MINUTE);
  return tv;
}

test('a screen that shows prices does so again as soon as it reaches the server', async () => {
  const tv = await startWithPrices();
  tv.device.storage.entries.clear();
  await tv.restart();
  await tv.pass(MINUTE);
  expect(tv.text).toContain('TABELA DE PREÇOS');
  tv.server.remove(tv.state.tvId);
  await tv.pass(MINUTE);
  expect(tv.memory).not.toContain('price_table');
  await tv.pair();
  expect(tv.state.configMode).toBe('playlist');
});

test('a screen that shows prices and has lost all but these shows them again with its new login', async () => {
  const tv = await startWithPrices();
  const { storage, secureStorage, files } = tv.device;
  for (const key of storage.entries.keys()) if (!key.includes('price_table')) storage.entries.delete(key);
  secureStorage.entries.clear();
  for (const name of ['bundle', 'backup']) {
    files.disk.delete(`file:///data/documents/quenvaris-auth-${name}.json`);
  }
  await tv.restart();
  await tv.pass(5 * MINUTE);
  expect(tv.text).toContain('TABELA DE PREÇOS');
});
