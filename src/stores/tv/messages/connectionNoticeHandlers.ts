import { EVENT } from '../../../constants/events';
import { asRecord, asText } from '../../../lib/records';
import { getLogger } from '../../../services/logging/getLogger';
import { LogBufferService } from '../../../services/logBuffer';
import type { IncomingMessage } from '../../../services/websocket/socketTypes';
import { renewLogin } from '../login/renewLogin';
import { startStreaming, stopStreaming } from '../connection/streaming';
import type { TVStoreApi } from '../state';
import type { HandlerTable } from './handlerTable';

const log = getLogger('tv-store');

/** What the server says of the connection, of its errors, and of who is watching. */
export function createConnectionNoticeHandlers(store: TVStoreApi): HandlerTable {
  const { getState: get, setState: set } = store;
  const nothing = () => undefined;

  return {
    [EVENT.HEARTBEAT_REQUEST]: () => log.debug('Heartbeat recebido do servidor'),
    [EVENT.HEARTBEAT_RESPONSE]: ({ data, timestamp }: IncomingMessage) =>
      log.debug('Heartbeat response processado', { ts: asRecord(data)['ts'] ?? timestamp }),
    [EVENT.HEARTBEAT_UPDATE]: nothing,
    [EVENT.HEARTBEAT_VALIDATION]: nothing,
    [EVENT.MEDIA_PLAYING]: nothing,
    [EVENT.TV_STATUS_CHANGE]: nothing,

    [EVENT.ERROR](message: IncomingMessage) {
      const error = asText(asRecord(message.data)['error']) ?? 'Erro desconhecido do servidor';
      const { tvState } = get();
      log.error('Erro recebido do servidor', { error });
      if (tvState === 'paired' || tvState === 'playing') {
        log.warn('Erro genérico preservando tvState (TV operacional)', { tvState, error });
      }
      set({ error });
    },

    [EVENT.REAUTH_REQUIRED](message: IncomingMessage) {
      const data = asRecord(message.data);
      const reason = asText(data['reason']) ?? 'connection_not_authenticated';
      log.warn('reauth_required recebido do servidor - reenviando AUTHENTICATE', {
        reason,
        forMessageType: data['for_message_type'],
      });
      // A live log whose frames are refused would go on for ever: each refusal is worth a few lines.
      if (asText(data['for_message_type'])?.startsWith('tv_log'))
        LogBufferService.getInstance().stopStreaming();
      void get()._webSocketService?.reauth.requestReauthenticate(reason);
    },

    async [EVENT.TOKEN_EXPIRED](message: IncomingMessage) {
      const reason = asText(asRecord(message.data)['reason']) ?? 'heartbeat_reauth_failed';
      log.warn('token_expired recebido do servidor - acionando refresh-first', { reason });
      const login = await renewLogin(store, { source: `token_expired.${reason}`, isRefused: true });
      if (login === 'good')
        await get()._webSocketService?.reauth.requestReauthenticate(`token_expired.${reason}`);
    },

    [EVENT.USER_AUTH_UPDATE](message: IncomingMessage) {
      const data = asRecord(message.data);
      const isAuthenticated = message['authenticated'] ?? data['authenticated'];
      const { authenticated } = get();
      if (isAuthenticated === false && authenticated) {
        log.warn('user_auth_update indica desautenticação', {
          server: isAuthenticated,
          store: authenticated,
          operationalStatus: message['operationalStatus'] ?? data['operationalStatus'],
        });
      }
    },

    [EVENT.START_STREAMING]() {
      log.info('start_streaming recebido — switching to STREAMING mode');
      startStreaming(store);
    },

    [EVENT.STOP_STREAMING]() {
      log.info('stop_streaming recebido — switching to IDLE mode');
      stopStreaming(store);
    },
  };
}
