import { asRecord } from '../../../../lib/records';
import { LAYOUT_UPDATED_EVENT, layoutEvents } from '../../../../services/layoutEvents';
import { getLogger } from '../../../../services/logging/getLogger';
import { extractMessageTvId } from '../../../../services/websocket/incomingFrame';
import type { IncomingMessage } from '../../../../services/websocket/socketTypes';
import type { TVStoreApi } from '../../state';
import { tvIdsMatch } from '../../tvIds';

const log = getLogger('ws-layout');

export function createLayoutHandlers(store: TVStoreApi) {
  const { getState: get } = store;
  return {
    handleLayoutUpdated(message: IncomingMessage): void {
      if (!tvIdsMatch(extractMessageTvId(message.data), get().tvId)) {
        log.debug('Layout update para outra TV — ignorando');
        return;
      }
      const { version } = asRecord(message.data);
      log.info('Layout atualizado — notificando player', { version });
      layoutEvents[LAYOUT_UPDATED_EVENT].tell({ version });
    },
  };
}
