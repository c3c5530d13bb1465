import { errorText } from '../../../../lib/errorText';
import { asRecord, asText } from '../../../../lib/records';
import { getLogger } from '../../../../services/logging/getLogger';
import { createLogStreamHandlers } from '../../../../services/telemetry/logStreamHandlers';
import { normalizeWebSocketMessage } from '../../../../services/websocket/incomingFrame';
import type { IncomingMessage } from '../../../../services/websocket/socketTypes';
import { createMediaHandlers } from '../../mediaHandlers';
import { sendToServer } from '../../sendToServer';
import type { TVStoreApi } from '../../state';
import { createAuthHandlers } from './authHandlers';
import { createLayoutHandlers } from './layoutHandlers';
import { createPriceTableHandlers } from './priceTableHandlers';
import { createSystemHandlers } from './systemHandlers';

const log = getLogger('tv-store');

type Handler = (message: IncomingMessage) => unknown;

export interface MessageDispatcher {
  handleWebSocketMessage(message: IncomingMessage): void;
}

/** One table from the server's message types to what the screen does about them. */
export function createMessageHandlers(store: TVStoreApi): MessageDispatcher {
  const auth = createAuthHandlers(store);
  const media = createMediaHandlers(store);
  const priceTable = createPriceTableHandlers(store);
  const layout = createLayoutHandlers(store);
  const system = createSystemHandlers(store);
  const logStream = createLogStreamHandlers(() => store.getState()._webSocketService);

  const table = new Map<string, Handler>([
    ['pairing_code_updated', auth.handlePairingCodeUpdated],
    ['tv_register_response', auth.handleTvRegisterResponse],
    ['tv_code_authenticate', auth.handleTvCodeAuthenticate],
    ['authenticate_response', auth.handleAuthenticateResponse],
    ['tv_paired', auth.handleTvPaired],
    ['tv_code_generated', auth.handleTvCodeGenerated],
    ['tv_pairing_token', auth.handleTvPairingToken],
    ['tv_remove_request', auth.handleTvRemoveRequest],
    ['pairing_confirmation_request', auth.handlePairingConfirmationRequest],
    ['pairing_process_complete', auth.handlePairingProcessComplete],
    ['pairing_completed', auth.handlePairingCompleted],
    ['pairing_failed', auth.handlePairingFailed],
    ['pairing_expired', auth.handlePairingExpired],
    ['pairing_cancelled', auth.handlePairingCancelled],
    ['tv_unpaired', auth.handleTvUnpaired],

    ['media_list_response', media.handleMediaListResponse],
    ['medias_updated', media.handleMediasUpdated],
    ['playlist_sync', handlePlaylistSync],
    ['media_status_update', media.handleMediaStatusUpdate],
    ['media_control', media.handleMediaControl],
    ['media_command', media.handleMediaControl],
    ['playlist_updated', media.handlePlaylistUpdated],

    ['heartbeat_response', system.handleHeartbeatResponse],
    ['heartbeat_request', system.handleHeartbeatRequest],
    ['heartbeat_update', system.handleHeartbeatUpdate],
    ['heartbeat_validation', system.handleHeartbeatValidation],
    ['user_auth_update', system.handleUserAuthUpdate],
    ['media_playing', system.handleMediaPlaying],
    ['tv_status_change', system.handleTvStatusChange],
    ['orientation_change_request', system.handleOrientationChangeRequest],
    ['audio_control', system.handleAudioControl],
    ['radio_config_update', system.handleRadioConfigUpdate],
    ['screenshot_request', system.handleScreenshotRequest],
    ['screen_lock_request', system.handleScreenLockRequest],
    ['screen_unlock_request', system.handleScreenUnlockRequest],
    ['native_update_available', system.handleNativeUpdateAvailable],
    ['tv_op_request', system.handleRemoteOpRequest],
    ['tv_maintenance_mode', system.handleMaintenanceModeRequest],
    ['error', system.handleError],
    ['reauth_required', system.handleReauthRequired],
    ['token_expired', system.handleTokenExpired],
    ['start_streaming', system.handleStartStreaming],
    ['stop_streaming', system.handleStopStreaming],

    ['price_table_updated', priceTable.handlePriceTableUpdated],
    ['config_mode_changed', priceTable.handleConfigModeChanged],
    ['tv_layout_updated', layout.handleLayoutUpdated],

    ['log_stream_start', logStream.handleLogStreamStart],
    ['log_stream_stop', logStream.handleLogStreamStop],
    ['log_stream_error', logStream.handleLogStreamError],

    // The dashboard's own events, which the server sends to everybody.
    ['media_updated', echo('media_updated recebido (dashboard event)')],
    ['media_download_completed', echo('media_download_completed echo recebido')],
    ['media_download_started', echo('media_download_started echo recebido')],
    ['media_download_failed', echo('media_download_failed echo recebido')],
  ]);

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
      const handle = table.get(key);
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
      media.handleMediasUpdated(message);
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
