import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { Television } from '../testing/Television';
import { createTVStore } from '../tvStore';

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5) });
});

afterEach(() => {
  vi.useRealTimers();
});

test('a message that fails, or that nobody knows, leaves the next one to its handler', () => {
  const store = createTVStore();
  const hear = (type: string, data: object = {}) => store.getState()._handleWebSocketMessage({ type, data });
  const warned = vi.spyOn(console, 'warn');
  const failed = vi.spyOn(console, 'error');
  store.setState({
    applyScreenLock() {
      throw new Error('no lock');
    },
  });
  hear('screen_lock_request');
  expect(failed).toHaveBeenLastCalledWith(expect.stringContaining('Erro ao processar mensagem WebSocket'));
  for (const type of ['constructor', 'dashboard_watching', 'success']) hear(type);
  expect(warned).toHaveBeenCalledTimes(2);

  hear('ERROR', { error: 'no money' });
  expect(store.getState()).toMatchObject({ tvState: 'error', error: 'no money' });
});

test('the notice of a new playlist is confirmed at once, and the playlist fetched', async () => {
  const tv = new Television();
  await tv.start();
  await tv.pair();
  const { tvId } = tv.state;
  const refresh = vi.spyOn(tv.state, 'refreshMediasNow');
  tv.server.send(tvId, { type: 'playlist_sync', data: { sync_id: 'sync-1' } });
  await tv.pass(0);
  expect(tv.heard('playlist_sync_ack')[0]?.data).toMatchObject({ syncId: 'sync-1', status: 'success' });
  expect(refresh).toHaveBeenCalledWith('playlist_sync', true);
});
