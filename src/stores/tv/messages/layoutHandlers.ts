import { EVENT } from '../../../constants/events';
import { asRecord } from '../../../lib/records';
import { LAYOUT_UPDATED_EVENT, layoutEvents } from '../../../services/layoutEvents';
import { getLogger } from '../../../services/logging/getLogger';
import type { TVStoreApi } from '../state';
import { addressedTo, type HandlerTable } from './handlerTable';

const log = getLogger('ws-layout');

export function createLayoutHandlers(store: TVStoreApi): HandlerTable {
  const forThisScreen = addressedTo(store);
  return {
    [EVENT.TV_LAYOUT_UPDATED]: forThisScreen(
      'Layout update para outra TV — ignorando',
      ({ data }) => {
        const { version } = asRecord(data);
        log.info('Layout atualizado — notificando player', { version });
        layoutEvents[LAYOUT_UPDATED_EVENT].tell({ version });
      },
      { mustBeNamed: true },
    ),
  };
}
