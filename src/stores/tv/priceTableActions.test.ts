import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { current as device } from '../../platform/current';
import { httpService, type PriceTableRecord } from '../../services/http/httpService';
import { LAYOUT_UPDATED_EVENT, layoutEvents } from '../../services/layoutEvents';
import { persistenceService } from '../../services/persistenceService';
import type { TVStoreState } from './state';
import { createTVStore } from './tvStore';

const HOUR = 3_600_000;
const table: PriceTableRecord = { id: 'pt', tvId: 'tv_1', sections: [] };

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5) });
  device.reset();
});

afterEach(() => {
  vi.useRealTimers();
});

function setUp(state: Partial<TVStoreState> = {}) {
  const store = createTVStore();
  store.setState({ authenticated: true, token: 'jwt', tvId: 'tv_1', ...state });
  const fetches = vi.spyOn(httpService, 'getPriceTable').mockResolvedValue(table);
  const hear = async (type: string, data: object, thenPass = 0) => {
    store.getState()._handleWebSocketMessage({ type, data });
    await vi.advanceTimersByTimeAsync(thenPass);
    return fetches.mock.calls.length;
  };
  return { store, fetches, hear };
}

test('a row of updates costs one fetch at its start and one after its end', async () => {
  const { hear } = setUp();
  expect(await hear('price_table_updated', {})).toBe(0);
  const update = { tvId: '', tv_id: 'TV_1' };
  expect(await hear('price_table_updated', update, 100)).toBe(1);
  expect(await hear('price_table_updated', update, 100)).toBe(1);
  expect(await hear('price_table_updated', update, 499)).toBe(1);
  await vi.advanceTimersByTimeAsync(1);
  expect(await hear('price_table_updated', update, 500)).toBe(3);
});

test('the mode that the server sets, and the table, outlive a restart', async () => {
  const { hear, fetches } = setUp();
  await hear('config_mode_changed', { tvId: 'tv_1', newMode: 'kiosk' });
  expect(await persistenceService.loadPriceTableData()).toBeNull();
  expect(await hear('config_mode_changed', { tvId: 'tv_1', newMode: 'price_table' })).toBe(1);
  expect(await hear('config_mode_changed', { tvId: 'tv_1', newMode: 'price_table' })).toBe(1);

  const restarted = createTVStore();
  restarted.setState({ authenticated: true });
  await restarted.getState().hydratePriceTableFromCache();
  expect(restarted.getState()).toMatchObject({ configMode: 'price_table', priceTable: table });
  expect(fetches).toHaveBeenCalledOnce();
});

test('a fetch that ends after the mode has changed doesn’t bring the old mode back at the next start', async () => {
  const { store, fetches } = setUp({ configMode: 'price_table' });
  fetches.mockImplementation(async () => {
    await store.getState().switchToConfigMode('playlist');
    return table;
  });
  await store.getState().fetchPriceTable();
  expect((await persistenceService.loadPriceTableData())?.configMode).toBe('playlist');
});

test('a failed fetch is tried three times and leaves the old table on the screen', async () => {
  const { store, fetches } = setUp({ priceTable: table });
  fetches.mockRejectedValue(new Error('HTTP 500'));
  void store.getState().fetchPriceTable();
  await vi.advanceTimersByTimeAsync(2000 + 4000 - 1);
  expect(fetches).toHaveBeenCalledTimes(2);
  await vi.advanceTimersByTimeAsync(1);
  expect(fetches).toHaveBeenCalledTimes(3);
  expect(store.getState()).toMatchObject({ priceTable: table, isRefreshingPriceTable: false });
});

test('an old answer that comes late doesn’t bring old prices back', async () => {
  const { store, fetches } = setUp();
  let answerLate = (_table: PriceTableRecord) => {};
  fetches.mockReturnValueOnce(new Promise((resolve) => (answerLate = resolve)));
  const first = store.getState().fetchPriceTable();
  await store.getState().fetchPriceTable();
  answerLate({ ...table, id: 'old' });
  await first;
  expect(store.getState()).toMatchObject({ priceTable: table, isRefreshingPriceTable: false });
});

test('nor does one that was asked for before the second attempt of an earlier fetch', async () => {
  const { store, fetches } = setUp();
  let answerLate = (_table: PriceTableRecord) => {};
  fetches.mockRejectedValueOnce(new Error('HTTP 500'));
  fetches.mockReturnValueOnce(new Promise((resolve) => (answerLate = resolve)));
  const first = store.getState().fetchPriceTable();
  const second = store.getState().fetchPriceTable();
  await vi.advanceTimersByTimeAsync(2000);
  await first;
  answerLate({ ...table, id: 'old' });
  await second;
  expect(store.getState().priceTable).toEqual(table);
});

test('a table that arrives when the screen has lost its account is neither shown nor stored', async () => {
  const { store, fetches } = setUp();
  fetches.mockImplementation(async () => {
    store.setState({ authenticated: false, token: null });
    return table;
  });
  await store.getState().fetchPriceTable();
  expect(store.getState()).toMatchObject({ priceTable: null, isRefreshingPriceTable: false });
  expect(await persistenceService.loadPriceTableData()).toBeNull();
});

test('a stored table that is still being read when the screen loses its account isn’t shown to the next one', async () => {
  await persistenceService.savePriceTableData('playlist', table, 'v1');
  const { store, fetches } = setUp();
  fetches.mockRejectedValue(new Error('HTTP 500'));
  const switching = store.getState().switchToConfigMode('price_table');
  store.setState({ authenticated: false });
  await switching;
  expect(store.getState().priceTable).toBeNull();
});

test.each([
  ['fresh', 23 * HOUR, false],
  ['old', 25 * HOUR, true],
])('a stored table that is %s is shown at once, whatever the server says', async (_, age, isOld) => {
  await persistenceService.savePriceTableData('price_table', table, 'v1');
  vi.setSystemTime(Date.now() + age);
  const { store, fetches } = setUp({ connected: true });
  fetches.mockRejectedValue(new Error('HTTP 500'));
  await store.getState().hydratePriceTableFromCache();
  await vi.advanceTimersByTimeAsync(10_000);
  const expected = { configMode: 'price_table', priceTable: table, priceTableCacheExpired: isOld };
  expect(store.getState()).toMatchObject(expected);
  expect(fetches.mock.calls.length > 0).toBe(isOld);
});

test('an unchanged table is drawn no more, and stored a few times a day', async () => {
  const { store, fetches } = setUp();
  fetches.mockImplementation(async () => ({ ...table }));
  const writes = vi.spyOn(persistenceService, 'savePriceTableData');
  await store.getState().fetchPriceTable();
  const shown = store.getState().priceTable;
  for (let passed = 0; passed < 24 * HOUR; passed += HOUR / 4) {
    await vi.advanceTimersByTimeAsync(HOUR / 4);
    await store.getState().fetchPriceTable(3, { isQuiet: true });
  }
  expect(store.getState().priceTable).toBe(shown);
  expect(writes.mock.calls.length).toBeLessThanOrEqual(5);
  expect((await persistenceService.loadPriceTableData())?.isStale).toBe(false);
});

test('a new layout is announced to whoever shows it', async () => {
  const { hear } = setUp();
  const heard = vi.fn();
  const leave = layoutEvents[LAYOUT_UPDATED_EVENT].add(heard);
  await hear('tv_layout_updated', { version: 1 });
  await hear('tv_layout_updated', { tvId: 'tv_1', version: 2 });
  leave();
  expect(heard.mock.calls).toEqual([[{ version: 2 }]]);
});
