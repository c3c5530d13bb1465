import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import type { TVConfigMode } from '../constants/configModes';
import { connectInProcess } from '../../simulator/service/inProcess';
import { Television } from '../stores/tv/testing/Television';

const MINUTE = 60_000;

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5, 12) });
  // The test's browser has no size of its own.
  Object.defineProperties(document.documentElement, {
    clientWidth: { value: 1920, configurable: true },
    clientHeight: { value: 1080, configurable: true },
  });
});

afterEach(() => {
  vi.useRealTimers();
});

async function showing(newMode: TVConfigMode): Promise<Television> {
  const tv = new Television();
  await tv.start();
  await tv.pair();
  await change(tv, newMode);
  return tv;
}

async function change(tv: Television, newMode: TVConfigMode): Promise<void> {
  tv.server.send(tv.state.tvId, { type: 'config_mode_changed', data: { newMode } });
  await tv.pass(2000);
}

test.each(['price_table', 'editor'] as const)(
  'prices stay through an outage and a power cut, and are those of today again by themselves (%s)',
  async (mode) => {
    const tv = await showing(mode);
    expect(tv.text).toContain('R$ 79,90');
    // Whoever calls about a screen that doesn't play can read its version; this one does.
    expect(tv.text).not.toContain('1.0.0');

    tv.loseNetwork();
    await tv.pass(10 * MINUTE);
    expect(tv.text).toContain('R$ 79,90');
    await tv.restart();
    expect(tv.text).toContain('R$ 79,90');
    expect(tv.text).not.toMatch(/Carregando|Atualizando|Erro|configurad/);

    // Nobody is there to hear of it.
    tv.server.shop.setPrice('Picanha', 69.9);
    tv.findNetwork();
    await tv.pass(2 * MINUTE);
    expect(tv.text).toContain('R$ 69,90');
    tv.server.shop.setPrice('Picanha', 59.9);
    await tv.pass(5 * MINUTE);
    expect(tv.text).toContain('R$ 59,90');
  },
);

test('a screen that returns to its price table shows it, although the server gives none', async () => {
  const tv = await showing('price_table');
  await change(tv, 'playlist');
  await tv.restart();
  tv.server.conditions.failWith = 500;
  await change(tv, 'price_table');
  expect(tv.text).toContain('R$ 79,90');
  await tv.restart();
  expect(tv.text).toContain('R$ 79,90');
});

test('what stands in the server’s place ends no page; only the server’s own word does', async () => {
  const tv = await showing('editor');
  for (const body of ['<html>Wi-Fi</html>', {}, { schemaData: {} }]) {
    tv.device.server.answer(/editor\/layout$/, { body });
    await tv.pass(6 * MINUTE);
    expect(tv.text).toContain('R$ 79,90');
  }
  connectInProcess(tv.device, tv.server);
  tv.server.shop.choosePage(null);
  await tv.pass(6 * MINUTE);
  expect(tv.text).toContain('Layout não configurado');
  tv.loseNetwork();
  await tv.restart();
  expect(tv.text).toContain('Erro ao carregar layout');
});

test('a removed screen forgets its prices and its page, also those that were just on their way', async () => {
  const tv = await showing('price_table');
  await change(tv, 'editor');
  expect(tv.memory).toContain('Picanha');
  tv.server.conditions.delayMs = 3000;
  tv.server.send(tv.state.tvId, { type: 'tv_layout_updated', data: {} });
  tv.server.send(tv.state.tvId, { type: 'price_table_updated', data: {} });
  await tv.pass(1000);
  tv.server.remove(tv.state.tvId);
  await tv.pass(MINUTE);
  expect(tv.state).toMatchObject({ authenticated: false, configMode: 'playlist', priceTable: null });
  expect(tv.memory).not.toContain('Picanha');
});
