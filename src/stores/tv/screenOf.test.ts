import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { Television } from './testing/Television';

const MINUTE = 60_000;

beforeEach(() => void vi.useFakeTimers({ now: Date.UTC(2026, 0, 5, 12) }));
afterEach(() => void vi.useRealTimers());

test.each([
  ['playlist', 'Aguardando conteúdo'],
  ['editor', 'Erro ao carregar layout'],
  ['price_table', 'Nenhuma tabela de preços configurada'],
])('the server hears that a screen plays only while people see something (%s)', async (newMode, notice) => {
  const tv = new Television();
  const { screens } = tv.server;
  screens.firstPlaylist = screens.firstPlaylist.filter(({ type }) => type === 'video');
  const told = () => tv.heard('heartbeat').at(-1)?.data;
  await tv.start();
  await tv.pair();
  await tv.pass(2 * MINUTE);
  expect(told()).toMatchObject({ operational_state: 'PLAYING', is_playing: true });

  tv.films.troubles.set('.mp4', 'broken');
  tv.device.server.answer(/editor\/layout$|price-table/, { status: 500 });
  tv.server.send(tv.state.tvId, { type: 'config_mode_changed', data: { newMode } });
  await tv.pass(5 * MINUTE);
  expect(tv.text).toContain(notice);
  expect(told()).toMatchObject({ operational_state: 'IDLE', is_playing: false, current_mediaId: null });
});
