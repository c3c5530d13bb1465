/** What a screen is to show is stored in several places, and each of them may answer late, or refuse for a while. */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { sleep } from '../../lib/sleep';
import { LOCAL_MEDIA_DIR } from '../../services/localUpload/mediaPersister';
import { Television } from './testing/Television';

const MINUTE = 60_000;

let tv: Television;

beforeEach(async () => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5, 12) });
  for (const level of ['log', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation(() => undefined);
  }
  tv = new Television();
  await tv.start();
  await tv.pair();
  await tv.pass(MINUTE);
});

afterEach(() => {
  vi.useRealTimers();
});

const order = (type: string, data: object = {}) => tv.server.send(tv.state.tvId, { type, data });
const setMode = (newMode: string) => order('config_mode_changed', { newMode });

const FACTS = /screen_lock|price_table_data|editor_layout/;

/** The next start finds a disk that answers everything but this for a while. */
async function restartWithBusyDisk(): Promise<void> {
  await tv.restart(() => tv.device.storage.fail('get', { only: FACTS }));
}

function answerLate(keys: RegExp): void {
  const { storage } = tv.device;
  const get = storage.get.bind(storage);
  vi.spyOn(storage, 'get').mockImplementation(async (key) => {
    const text = await get(key);
    if (keys.test(key)) await sleep(15_000);
    return text;
  });
}

test('a screen that shows prices, or nothing at all, does so again when its disk answers', async () => {
  setMode('price_table');
  await tv.pass(MINUTE);
  tv.loseNetwork();
  await restartWithBusyDisk();
  expect(tv.state.authenticated).toBe(true);
  tv.device.storage.heal();
  await tv.pass(2 * MINUTE);
  expect(tv.text).toContain('TABELA DE PREÇOS');

  tv.findNetwork();
  await tv.pass(10 * MINUTE);
  order('screen_lock_request');
  await tv.pass(MINUTE);
  tv.loseNetwork();
  await restartWithBusyDisk();
  tv.device.storage.heal();
  await tv.pass(2 * MINUTE);
  expect(tv.text).toContain('TV Bloqueada');
});

test('a store that refuses for hours costs a screen neither its prices nor its orientation', async () => {
  setMode('price_table');
  order('orientation_change_request', { orientation: 'portrait' });
  await tv.pass(MINUTE);
  await tv.restart(() => tv.device.storage.fail('get'));
  await tv.pass(MINUTE);
  expect(tv.text).toContain('TABELA DE PREÇOS');
  expect(tv.heard('orientation_status').at(-1)).toMatchObject({ data: { current_orientation: 'portrait' } });
  tv.device.storage.heal();
  await tv.pass(5 * MINUTE);
  tv.loseNetwork();
  await tv.restart();
  expect(tv.text).toContain('TABELA DE PREÇOS');
});

test('a store that stumbles at the start brings back no order that a full disk has left in the copies', async () => {
  setMode('price_table');
  order('orientation_change_request', { orientation: 'portrait' });
  await tv.pass(MINUTE);
  tv.device.files.fillDisk();
  setMode('playlist');
  order('orientation_change_request', { orientation: 'landscape' });
  await tv.pass(MINUTE);
  await tv.restart(() => {
    const { storage } = tv.device;
    storage.fail('get', { only: /price_table_data|orientation/ });
    setTimeout(() => storage.heal(), 2000);
  });
  await tv.pass(MINUTE);
  expect(tv.state.configMode).toBe('playlist');
  expect(tv.heard('orientation_status').at(-1)).toMatchObject({ data: { current_orientation: 'landscape' } });
});

test('a mode that its copy missed isn’t taken back by a store that refuses later', async () => {
  setMode('price_table');
  await tv.pass(MINUTE);
  tv.device.files.fail('writeText', { only: /mode/ });
  setMode('playlist');
  await tv.pass(MINUTE);
  await tv.restart();
  await tv.pass(MINUTE);
  await tv.restart(() => tv.device.storage.fail('get', { only: FACTS }));
  await tv.pass(MINUTE);
  expect(tv.state.configMode).toBe('playlist');
});

test('what the dashboard orders while the disk is busy isn’t taken back by it', async () => {
  setMode('price_table');
  order('screen_lock_request');
  await tv.pass(MINUTE);
  await restartWithBusyDisk();
  setMode('playlist');
  order('screen_unlock_request');
  await tv.pass(MINUTE);
  tv.device.storage.heal();
  await tv.pass(2 * MINUTE);
  expect(tv.state).toMatchObject({ configMode: 'playlist', isScreenLocked: false });
  await tv.restart();
  expect(tv.state).toMatchObject({ configMode: 'playlist', isScreenLocked: false });
});

test('an orientation that is ordered while the disk still reads the old one holds', async () => {
  order('orientation_change_request', { orientation: 'portrait' });
  await tv.pass(MINUTE);
  await tv.restart(() => answerLate(/orientation_preferences/));
  order('orientation_change_request', { orientation: 'landscape_inverted' });
  await tv.pass(2 * MINUTE);
  expect(tv.heard('orientation_change_response').at(-1)).toMatchObject({
    data: { success: true, current_info: { current_orientation: 'landscape_inverted' } },
  });
  tv.loseNetwork();
  await tv.restart();
  const { useOrientationStore } = await import('../orientationStore');
  expect(useOrientationStore.getState().currentOrientation).toBe('landscape_inverted');
});

test('new prices that come while the disk is busy don’t cost a screen its mode', async () => {
  setMode('price_table');
  await tv.pass(MINUTE);
  await restartWithBusyDisk();
  order('price_table_updated', { action: 'update' });
  await tv.pass(1000);
  tv.device.storage.heal();
  await tv.pass(2 * MINUTE);
  expect(tv.text).toContain('TABELA DE PREÇOS');
  await tv.restart();
  expect(tv.text).toContain('TABELA DE PREÇOS');
});

test('a screen that is paired while its disk is busy stays with its account, whatever it was before', async () => {
  tv = new Television({ isNew: true });
  tv.device.storage.entries.set('@quenvaris:app_mode', 'local');
  tv.device.files.put(`${LOCAL_MEDIA_DIR}oferta.jpg`, 'JPEG');
  await tv.restart(() => tv.device.storage.fail('get'));
  await tv.pair();
  tv.device.storage.heal();
  await tv.pass(2 * MINUTE);
  expect(tv.state).toMatchObject({ authenticated: true, connected: true });
  await tv.restart();
  expect(tv.state).toMatchObject({ authenticated: true, connected: true });
});

test('a disk that refuses for a while has the newest mode and lock in the end', async () => {
  tv.device.storage.fail('set', { only: FACTS });
  setMode('price_table');
  order('screen_lock_request');
  await tv.pass(MINUTE);
  tv.device.storage.heal();
  await tv.pass(2 * MINUTE);
  tv.loseNetwork();
  await tv.restart();
  expect(tv.state).toMatchObject({ configMode: 'price_table', isScreenLocked: true });
});

test('what a busy disk still holds of an owner who has left is nothing to the next one', async () => {
  setMode('price_table');
  order('screen_lock_request');
  await tv.pass(MINUTE);
  await tv.restart(() => answerLate(FACTS));
  tv.server.remove(tv.state.tvId);
  await tv.pass(2 * MINUTE);
  expect(tv.showsGoodCode).toBe(true);
  expect(tv.text).not.toContain('TV Bloqueada');
  await tv.pair();
  await tv.pass(2 * MINUTE);
  expect(tv.state).toMatchObject({ configMode: 'playlist', priceTable: null, isScreenLocked: false });
  expect(tv.memory).not.toContain('price_table"');
});

test('a lock that is ordered right after the pairing stays', async () => {
  tv.server.remove(tv.state.tvId);
  await tv.pass(MINUTE);
  // The server is yet to publish the first playlist.
  tv.device.server.answer(/\/api\/media$/, () => ({ body: [] }));
  await tv.pair();
  order('screen_lock_request');
  await tv.pass(MINUTE);
  expect(tv.state.isScreenLocked).toBe(true);
});

test('a removed screen shows a code at once, though its disk takes neither a change nor a removal', async () => {
  const { storage } = tv.device;
  for (const call of ['set', 'setMany', 'remove', 'removeMany'] as const) storage.fail(call);
  const connect = vi.spyOn(tv.server, 'connect');
  tv.server.remove(tv.state.tvId);
  await tv.pass(2 * MINUTE);
  expect(tv.showsGoodCode).toBe(true);
  expect(connect.mock.calls.length).toBeLessThan(5);
  storage.heal();
  await tv.pass(5 * MINUTE);
  tv.loseNetwork();
  await tv.restart();
  expect(tv.state.authenticated).toBe(false);
});

test('a screen that is paired while its disk takes nothing stays so', async () => {
  const { storage } = tv.device;
  for (const call of ['set', 'setMany', 'remove', 'removeMany'] as const) storage.fail(call);
  tv.server.remove(tv.state.tvId);
  await tv.pass(2 * MINUTE);
  await tv.pair();
  await tv.pass(MINUTE);
  storage.heal();
  await tv.pass(10 * MINUTE);
  const { tvId } = tv.state;
  await tv.restart();
  expect(tv.state).toMatchObject({ authenticated: true, tvId });
  expect(tv.shown).toHaveLength(1);
});
