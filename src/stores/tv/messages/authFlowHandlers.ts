import { EVENT } from '../../../constants/events';
import { asRecord, asText } from '../../../lib/records';
import { readPairingResult } from '../../../services/auth/authTokenResponse';
import { getLogger } from '../../../services/logging/getLogger';
import type { IncomingMessage } from '../../../services/websocket/socketTypes';
import { applyPairingResult } from '../pairing/applyPairingResult';
import { sendToServer } from '../sendToServer';
import type { TVStoreApi } from '../state';
import { performFactoryReset } from '../tvResetService';
import type { HandlerTable } from './handlerTable';

const log = getLogger('auth-handlers');

/** The server's dialogue around a pairing, and the end of one. */
export function createAuthFlowHandlers(store: TVStoreApi): HandlerTable {
  const get = store.getState;

  return {
    async [EVENT.TV_PAIRED](message: IncomingMessage) {
      const data = asRecord(message.data);
      const { tvId, userId } = data;
      const result = readPairingResult(data);
      log.info('TV pareada com sucesso - ANTES de set()', { tvId, userId, hasToken: !!result, ...summary() });
      // Without a token nothing is won yet: the search for one goes on.
      if (!data['success'] || !result?.tvId) return;
      await applyPairingResult(store, result, 'handleTvPaired');
      log.info('TV pareada - DEPOIS de set()', summary());
    },

    [EVENT.TV_UNPAIRED](message: IncomingMessage) {
      if (get().removalInProgress) {
        log.warn('Remoção já em progresso — ignorando handleTvUnpaired duplicado');
        return;
      }
      log.info('TV despareada pelo usuário (authHandlers delegando para performFactoryReset)');
      void performFactoryReset(store, { reason: asText(asRecord(message.data)['reason']), message });
    },

    [EVENT.TV_REMOVE_REQUEST](message: IncomingMessage) {
      log.info('TV_REMOVE_REQUEST recebido — iniciando reset imediato e suprimindo reconexão automática', {
        reason: asRecord(message.data)['reason'],
      });
      if (get().removalInProgress) {
        log.warn('Remoção já em progresso — ignorando duplicata');
        return;
      }
      void performFactoryReset(store, { reason: 'tv_remove_request', message });
    },

    [EVENT.PAIRING_CONFIRMATION_REQUEST](message: IncomingMessage) {
      const data = asRecord(message.data);
      const { pairingId, tvId } = data;
      const { tvState, userId, pairingCode, _webSocketService } = get();
      const isConnected = _webSocketService?.isConnectedWs() ?? false;
      log.info('Solicitação de confirmação de pareamento recebida', {
        pairingId,
        tvId,
        tvState,
        isConnected,
        hasUserId: Boolean(userId),
        pairingCode,
      });
      if (!pairingId || !tvId) {
        log.error('Dados obrigatórios ausentes na solicitação de confirmação', {
          missing: [!pairingId && 'pairingId', !tvId && 'tvId'].filter(Boolean),
          fields: Object.keys(data),
        });
        return;
      }
      if (tvState !== 'waiting_pairing') {
        log.warn('TV não está em estado de espera de pareamento - permitindo pareamento mesmo assim', {
          tvState,
        });
      }
      if (!isConnected) {
        log.error('WebSocket não conectado para enviar confirmação de pareamento');
      } else if (
        sendToServer(store, EVENT.PAIRING_CONFIRMATION_RESPONSE, {
          pairingId,
          tvId,
          confirmed: true,
          ready: true,
        })
      ) {
        log.info('Confirmação de pareamento enviada com sucesso');
      } else {
        log.error('Falha ao enviar confirmação de pareamento');
      }
    },

    async [EVENT.PAIRING_PROCESS_COMPLETE](message: IncomingMessage) {
      const data = asRecord(message.data);
      const { pairingId } = data;
      const userId = asText(data['userId']);
      const state = get();
      log.info('Processo de pareamento completo - tokens recebidos', {
        pairingId,
        tvId: data['tvId'],
        hasAccessToken: Boolean(data['accessToken']),
        hasTokens: Boolean(data['tokens']),
        userId,
        ...summary(),
        fields: Object.keys(data),
      });
      if (!pairingId || !userId) {
        log.error('Dados obrigatórios ausentes no processo completo');
        return;
      }
      const named = asText(data['tvId']);
      if (!named && state.tvId) {
        log.warn('pairing_process_complete sem tvId do servidor - usando local (fallback)', {
          tvId: `${state.tvId.slice(0, 15)}...`,
        });
      }
      const tvId = named ?? state.tvId;
      const result = readPairingResult(data);
      if (!result || !tvId) {
        log.error('Dados de autenticação incompletos no pareamento bidirecional');
        return;
      }
      await applyPairingResult(store, { ...result, tvId }, 'handlePairingProcessComplete');
      if (get()._webSocketService?.isConnectedWs()) {
        const ack = { pairingId, tvId: data['tvId'], received: true, authenticated: true };
        if (sendToServer(store, EVENT.PAIRING_SUCCESS_ACK, ack))
          log.info('ACK de sucesso do pareamento enviado');
        else log.error('Falha ao enviar ACK de sucesso do pareamento');
      }
      log.info('Pareamento bidirecional concluído com sucesso');
    },
  };

  function summary() {
    const { authenticated, tvState, connected, medias } = get();
    return { authenticated, tvState, connected, medias: medias.length };
  }
}
