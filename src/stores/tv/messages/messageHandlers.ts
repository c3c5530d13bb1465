import { EVENT } from '../../../constants/events';
import { guarded } from '../../../lib/guarded';
import { asRecord, asText } from '../../../lib/records';
import { getLogger } from '../../../services/logging/getLogger';
import { createLogStreamHandlers } from '../../../services/telemetry/logStreamHandlers';
import { normalizeWebSocketMessage } from '../../../services/websocket/frames/incomingFrame';
import type { MessageActions, TVStoreApi } from '../state';
import { createAuthenticateResponseHandler } from './authenticateResponseHandler';
import { createAuthFlowHandlers } from './authFlowHandlers';
import { createConnectionNoticeHandlers } from './connectionNoticeHandlers';
import { createDeviceControlHandlers } from './deviceControlHandlers';
import type { Handler, HandlerTable } from './handlerTable';
import { createLayoutHandlers } from './layoutHandlers';
import { createMaintenanceHandlers } from './maintenanceHandlers';
import { createMediaHandlers } from './mediaHandlers';
import { createPriceTableHandlers } from './priceTableHandlers';
import { createScreenshotHandler } from './screenshotHandler';
import { createSessionHandlers } from './sessionHandlers';
import { createTokenHandlers } from './tokenManagement';

const log = getLogger('tv-store');

/** One table from the server's message types to what the screen does about them. */
export function createMessageHandlers(store: TVStoreApi): MessageActions {
  const table: HandlerTable = {
    ...createTokenHandlers(store),
    ...createAuthFlowHandlers(store),
    ...createSessionHandlers(store),
    ...createAuthenticateResponseHandler(store),
    ...createMediaHandlers(store),
    ...createConnectionNoticeHandlers(store),
    ...createDeviceControlHandlers(store),
    ...createMaintenanceHandlers(store),
    ...createScreenshotHandler(store),
    ...createPriceTableHandlers(store),
    ...createLayoutHandlers(store),
    ...createLogStreamHandlers(),

    // The dashboard's own events, which the server sends to everybody.
    [EVENT.MEDIA_UPDATED]: echo('media_updated recebido (dashboard event)'),
    [EVENT.MEDIA_DOWNLOAD_COMPLETED]: echo('media_download_completed echo recebido'),
    [EVENT.MEDIA_DOWNLOAD_STARTED]: echo('media_download_started echo recebido'),
    [EVENT.MEDIA_DOWNLOAD_FAILED]: echo('media_download_failed echo recebido'),
  };

  return {
    _handleWebSocketMessage(received) {
      const { message, status } = normalizeWebSocketMessage(received);
      const key = message?.type ?? received.type.toLowerCase();
      log.debug('Mensagem WebSocket', {
        type: received.type,
        normalized: key,
        hasData: received.data !== undefined,
      });
      if (!message) {
        log.debug('SUCCESS recebido sem authCode — ignorando');
        return;
      }
      if (status === 'normalized') log.info('SUCCESS com authCode — normalizado para PAIRING_CODE_UPDATED');
      const handle = Object.hasOwn(table, key) ? table[key] : undefined;
      if (!handle) {
        log.warn('Tipo de mensagem WebSocket não reconhecido', { type: received.type, normalized: key });
        return;
      }
      const report = (text: string, failure: object) => log.error(text, { type: received.type, ...failure });
      // Later messages don't wait for the work that this one starts.
      void guarded(report, 'Erro ao processar mensagem WebSocket', () => handle(message));
    },
  };
}

function echo(text: string): Handler {
  return ({ data }) => {
    const { mediaId, media_id } = asRecord(data);
    log.debug(text, { id: asText(mediaId) ?? asText(media_id) });
  };
}
