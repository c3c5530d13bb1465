import { EVENT } from '../../../constants/events';
import { isTVConfigMode, TV_CONFIG_MODE_VALUES } from '../../../constants/configModes';
import { asRecord } from '../../../lib/records';
import { Stopwatch } from '../../../lib/Stopwatch';
import { getLogger } from '../../../services/logging/getLogger';
import type { TVStoreApi } from '../state';
import { stopTimers } from '../stopTimers';
import { type HandlerTable, ifNamed } from './handlerTable';

const log = getLogger('ws-price-table');

const MIN_FETCH_SPACING_MS = 500;

/** New prices and new modes. Somebody who edits a price table sends many updates in a row: most share a fetch. */
export function createPriceTableHandlers(store: TVStoreApi): HandlerTable {
  const { getState: get, setState: set } = store;
  const lastFetch = new Stopwatch();

  function fetchSoon(): void {
    stopTimers(store, '_priceTableFetchTimeout');
    const _priceTableFetchTimeout = setTimeout(() => {
      set({ _priceTableFetchTimeout: null });
      void get().fetchPriceTable();
    }, MIN_FETCH_SPACING_MS);
    set({ _priceTableFetchTimeout });
  }

  return {
    [EVENT.PRICE_TABLE_UPDATED]: ifNamed(({ data }) => {
      const { action, section, traceId } = asRecord(data);
      log.info('Price table updated', { action, section, traceId });
      if (lastFetch.isWithin(MIN_FETCH_SPACING_MS)) {
        fetchSoon();
        return;
      }
      lastFetch.start();
      void get().fetchPriceTable();
    }),

    [EVENT.CONFIG_MODE_CHANGED]: ifNamed(({ data }) => {
      const { oldMode, newMode, traceId } = asRecord(data);
      if (!isTVConfigMode(newMode)) {
        log.warn('Invalid config mode', { newMode, valid_modes: TV_CONFIG_MODE_VALUES });
        return;
      }
      log.info('Config mode changed', { oldMode, newMode, traceId });
      void get().switchToConfigMode(newMode);
    }),
  };
}
