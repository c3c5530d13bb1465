import { isTVConfigMode, TV_CONFIG_MODE_VALUES } from '../../../../constants/configModes';
import { isWithin } from '../../../../lib/isWithin';
import { asRecord } from '../../../../lib/records';
import { getLogger } from '../../../../services/logging/getLogger';
import { extractMessageTvId } from '../../../../services/websocket/incomingFrame';
import type { IncomingMessage } from '../../../../services/websocket/socketTypes';
import type { TVStoreApi } from '../../state';
import { stopTimers } from '../../stopTimers';
import { tvIdsMatch } from '../../tvIds';

const log = getLogger('ws-price-table');

const MIN_FETCH_SPACING_MS = 500;

/** New prices and new modes. Somebody who edits a price table sends many updates in a row: most share a fetch. */
export function createPriceTableHandlers(store: TVStoreApi) {
  const { getState: get, setState: set } = store;
  const cleanup = () => stopTimers(store, '_priceTableFetchTimeout');

  function fetchSoon(): void {
    cleanup();
    const _priceTableFetchTimeout = setTimeout(() => {
      set({ _priceTableFetchTimeout: null });
      void get().fetchPriceTable();
    }, MIN_FETCH_SPACING_MS);
    set({ _priceTableFetchTimeout });
  }

  return {
    cleanup,

    handlePriceTableUpdated(message: IncomingMessage): void {
      if (!tvIdsMatch(extractMessageTvId(message.data), get().tvId)) {
        log.debug('Price table update para outra TV - ignorando');
        return;
      }
      const { action, section, traceId } = asRecord(message.data);
      log.info('Price table updated', { action, section, traceId });
      const now = Date.now();
      if (isWithin(MIN_FETCH_SPACING_MS, now - get()._lastPriceTableFetch)) {
        fetchSoon();
        return;
      }
      set({ _lastPriceTableFetch: now });
      void get().fetchPriceTable();
    },

    handleConfigModeChanged(message: IncomingMessage): void {
      if (!tvIdsMatch(extractMessageTvId(message.data), get().tvId)) {
        log.debug('Config mode change para outra TV - ignorando');
        return;
      }
      const { oldMode, newMode, traceId } = asRecord(message.data);
      if (!isTVConfigMode(newMode)) {
        log.warn('Invalid config mode', { newMode, valid_modes: TV_CONFIG_MODE_VALUES });
        return;
      }
      log.info('Config mode changed', { oldMode, newMode, traceId });
      void get().switchToConfigMode(newMode);
    },
  };
}
