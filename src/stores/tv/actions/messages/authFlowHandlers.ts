/*
 * Handles the server's messages about pairing and removal. A pairing can be completed by
 * handleTvPaired() or handlePairingProcessComplete(); given a token, both stop the polling and
 * hand over to applyPairingResult(). The two removal messages check removalInProgress and then go
 * through remove(), which sets it and starts the factory reset. Message data is untyped, so ids,
 * users and tokens are checked before anything is changed.
 */
import { EVENT } from '../../../../constants/events';
import { errorText } from '../../../../lib/errorText';
import { guardedSync } from '../../../../lib/guarded';
import { asRecord, asText } from '../../../../lib/records';
import { getLogger } from '../../../../services/logging/getLogger';
import type { IncomingMessage } from '../../../../services/websocket/socketTypes';
import { clearStuckStateWatchdog, stopPairingPolling } from '../../pairingPollingService';
import { sendToServer } from '../../sendToServer';
import type { GetTVStore, SetTVStore } from '../../state';
import { performFactoryReset } from '../../tvResetService';
import { applyPairingResult } from '../pairing/applyPairingResult';
import { expiries } from './tokenManagement';

const log = getLogger('auth-handlers');

/** The server's dialogue around a pairing, and the end of one. */
export function createAuthFlowHandlers(set: SetTVStore, get: GetTVStore) {
  return {
    async handleTvPaired(message: IncomingMessage): Promise<void> {
      const data = asRecord(message.data);
      const token = asText(data['token']);
      const userId = asText(data['userId']);
      const tvId = asText(data['tvId']);
      log.info('TV pareada com sucesso - ANTES de set()', { tvId, userId, hasToken: !!token, ...summary() });
      // Without success, an id and a user nothing changes; a missing token is allowed and takes
      // the shorter way below.
      if (!data['success'] || !tvId || !userId) return;
      if (token) {
        // Stopped first, so that the polling doesn't go on asking while this result is being
        // applied.
        stopPairingPolling();
        await applyPairingResult(set, get, { token, userId, tvId, ...expiries(data) }, 'handleTvPaired');
      } else {
        // There is no token to apply, so the token field stays as it is. Both blocks on hydration
        // are lifted, so that loadPersistedAuthData() may bring back a stored login.
        set({
          authenticated: true,
          tvState: 'paired',
          tvId,
          userId,
          error: null,
          _disableAuthHydration: false,
          _suppressPersistedAuthHydrationUntil: null,
        });
      }
      log.info('TV pareada - DEPOIS de set()', summary());
    },

    handleTvUnpaired(message: IncomingMessage): void {
      // A second message during a removal would start a second factory reset.
      if (get().removalInProgress) {
        log.warn('Remoção já em progresso — ignorando handleTvUnpaired duplicado');
        return;
      }
      log.info('TV despareada pelo usuário (authHandlers delegando para performFactoryReset)');
      guardedSync(log.debug, 'Falha ao parar sincronização de mídias', () => get().stopMediaSyncScheduler());
      remove(message, asText(asRecord(message.data)['reason']));
    },

    handleTvRemoveRequest(message: IncomingMessage): void {
      log.info(
        'TV_REMOVE_REQUEST recebido — iniciando reset imediato e suprimindo reconexão automática',
        asRecord(message.data),
      );
      if (get().removalInProgress) {
        log.warn('Remoção já em progresso — ignorando duplicata');
        return;
      }
      remove(message, 'tv_remove_request');
    },

    handlePairingConfirmationRequest(message: IncomingMessage): void {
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
      // The answer carries both ids back, so without either of them there is nothing to confirm.
      if (!pairingId || !tvId) {
        log.error('Dados obrigatórios ausentes na solicitação de confirmação', {
          missing: [!pairingId && 'pairingId', !tvId && 'tvId'].filter(Boolean),
          fields: Object.keys(data),
        });
        return;
      }
      // This is only logged: the confirmation goes out in any state, as long as the socket is
      // connected.
      if (tvState !== 'waiting_pairing') {
        log.warn('TV não está em estado de espera de pareamento - permitindo pareamento mesmo assim', {
          tvState,
        });
      }
      if (!isConnected) {
        log.error('WebSocket não conectado para enviar confirmação de pareamento');
      } else if (
        sendToServer(get, EVENT.PAIRING_CONFIRMATION_RESPONSE, {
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

    async handlePairingProcessComplete(message: IncomingMessage): Promise<void> {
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
      // The server's id wins; without one the pairing is applied to this screen's own id.
      const tvId = named ?? state.tvId;
      // The nested token wins over the flat one, so both shapes of the message are accepted.
      const token = asText(asRecord(data['tokens'])['accessToken']) ?? asText(data['accessToken']);
      // Checked before the polling is stopped, so an incomplete message leaves it as it was.
      if (!token || !tvId) {
        log.error('Dados de autenticação incompletos no pareamento bidirecional');
        set({ error: 'Dados de autenticação incompletos no pareamento' });
        return;
      }
      stopPairingPolling();
      await applyPairingResult(
        set,
        get,
        { token, userId, tvId, ...expiries(data) },
        'handlePairingProcessComplete',
      );
      // The socket is looked up again, because it may have gone while the pairing was applied. A
      // failed acknowledgement is only logged; the pairing stands.
      if (get()._webSocketService?.isConnectedWs()) {
        // tvId goes back as the server sent it, so it is missing where the local id was used.
        const ack = { pairingId, tvId: data['tvId'], received: true, authenticated: true };
        if (sendToServer(get, EVENT.PAIRING_SUCCESS_ACK, ack))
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

  // Callers must have checked removalInProgress first. It is set here before the reset starts, so
  // a removal message that comes while the flag stands is dropped.
  function remove(message: IncomingMessage, reason: string | undefined): void {
    set({ removalInProgress: true });
    guardedSync(log.warn, 'Erro ao limpar estado de retry', () =>
      get()._webSocketService?.clearReauthState(),
    );
    // Polling and watchdog are stopped before the reset, so that they don't work on a screen that
    // is being cleared.
    stopPairingPolling();
    clearStuckStateWatchdog();
    // Not awaited: the handler returns while the reset runs, and a failure ends in the log.
    performFactoryReset(set, get, { reason, message }).catch((error: unknown) =>
      log.error('Falha no factory reset', { error: errorText(error) }),
    );
  }
}
