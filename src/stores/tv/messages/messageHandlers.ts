import { EVENT } from '../../../constants/events';
import { errorText } from '../../../lib/errorText';
import { asRecord, asText } from '../../../lib/records';
import { getLogger } from '../../../services/logging/getLogger';
import { createLogStreamHandlers } from '../../../services/telemetry/logStreamHandlers';
import { normalizeWebSocketMessage } from '../../../services/websocket/incomingFrame';
import type { IncomingMessage } from '../../../services/websocket/socketTypes';
import { createMediaHandlers } from './mediaHandlers';
import { sendToServer } from '../sendToServer';
import type { TVStoreApi } from '../state';
import { createAuthenticateResponseHandler } from './authenticateResponseHandler';
import { createAuthFlowHandlers } from './authFlowHandlers';
import { createConnectionNoticeHandlers } from './connectionNoticeHandlers';
import { createDeviceControlHandlers } from './deviceControlHandlers';
import type { Handler, HandlerTable } from './handlerTable';
import { createLayoutHandlers } from './layoutHandlers';
import { createPriceTableHandlers } from './priceTableHandlers';
import { createMaintenanceHandlers } from './maintenanceHandlers';
import { createScreenshotHandler } from './screenshotHandler';
import { createSessionHandlers } from './sessionHandlers';
import { createTokenHandlers } from './tokenManagement';

const log = getLogger('tv-store');

export interface MessageDispatcher {
  handleWebSocketMessage(message: IncomingMessage): void;
}

/** One table from the server's message types to what the screen does about them. */
export function createMessageHandlers(store: TVStoreApi): MessageDispatcher {
  const media = createMediaHandlers(store);
  const table: HandlerTable = {
    ...createTokenHandlers(store),
    ...createAuthFlowHandlers(store),
    ...createSessionHandlers(store),
    ...createAuthenticateResponseHandler(store),
    ...media,
    [EVENT.PLAYLIST_SYNC]: handlePlaylistSync,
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
    handleWebSocketMessage(received) {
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
      const fail = (error: unknown) =>
        log.error('Erro ao processar mensagem WebSocket', { type: received.type, error: errorText(error) });
      try {
        // Later messages don't wait for the work that this one starts.
        Promise.resolve(handle(message)).catch(fail);
      } catch (error) {
        fail(error);
      }
    },
  };

  /** Either the playlist itself, or the notice that there is a new one to be fetched. */
  function handlePlaylistSync(message: IncomingMessage): void {
    const data = asRecord(message.data);
    if (Array.isArray(data['medias'])) {
      log.debug('playlist_sync com medias inline — tratando como medias_updated');
      media[EVENT.MEDIAS_UPDATED]?.(message);
      return;
    }
    const syncId = data['syncId'] ?? data['sync_id'];
    log.info('playlist_sync (notificação) — disparando refresh de mídias', {
      playlistId: data['playlistId'] ?? data['playlist_id'],
      syncId,
    });
    store
      .getState()
      .refreshMediasNow('playlist_sync', true)
      .catch((error: unknown) =>
        log.warn('Falha no refresh disparado por playlist_sync', { error: errorText(error) }),
      );
    if (!syncId) return;
    const timestamp = new Date().toISOString();
    sendToServer(store, 'playlist_sync_ack', { syncId, status: 'success', timestamp }, timestamp);
    log.info('playlist_sync ACK enviado (notificação → refresh)', { syncId });
  }
}

function echo(text: string): Handler {
  return ({ data }) => {
    const { mediaId, media_id } = asRecord(data);
    log.debug(text, { id: asText(mediaId) ?? asText(media_id) });
  };
}
