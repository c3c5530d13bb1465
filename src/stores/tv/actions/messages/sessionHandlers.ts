import { PAIRING_CODE_TTL_MS } from '../../../../constants/timingConstants';
import { errorText } from '../../../../lib/errorText';
import { guardedSync } from '../../../../lib/guarded';
import { asRecord, asText } from '../../../../lib/records';
import { getLogger } from '../../../../services/logging/getLogger';
import type { IncomingMessage } from '../../../../services/websocket/socketTypes';
import { ensureLayer2PollingActive } from '../../pairingPollingService';
import type { GetTVStore, SetTVStore, TVStoreState } from '../../state';
import { adoptPushedCode } from '../pairing/adoptPushedCode';
import { buildPairingCodeMetadata } from '../pairing/pairingCodeMetadata';

const log = getLogger('auth-handlers');

/** The codes that the server pushes, and the ways in which a pairing attempt ends. */
export function createSessionHandlers(set: SetTVStore, get: GetTVStore) {
  /** When the pairing code manager got its code, which is what the countdown counts from. */
  const codeObtainedAt = () => get()._webSocketService?.getPairingCodeState().lastAttemptTime || Date.now();

  const endAttempt = (error: string, extra: Partial<TVStoreState> = {}) =>
    set({ error, tvState: 'error', authenticated: false, ...extra });

  const withoutCode = { pairingCode: '', pairingCodeData: null };

  return {
    handlePairingCodeUpdated(message: IncomingMessage): void {
      const pairingCode = asText(asRecord(message.data)['pairingCode']);
      if (!pairingCode) return;
      adoptPushedCode(get, pairingCode);
      set({ pairingCode, pairingCodeMetadata: buildPairingCodeMetadata(pairingCode, codeObtainedAt()) });
      ensureLayer2PollingActive(get().tvId, set, get, 'handlePairingCodeUpdated');
    },

    handleTvRegisterResponse(message: IncomingMessage): void {
      const data = asRecord(message.data);
      log.info('Resposta de registro recebida (authHandlers)', data);
      // An answer that was overtaken by the pairing: it would take a playing screen off its playlist.
      if (get().authenticated) return;
      if (!data['success']) {
        const error = asText(data['error']) ?? 'Falha no registro da TV';
        log.error('Erro no registro da TV', { error });
        set({ error, tvState: 'error' });
        return;
      }
      const code = asText(data['pairingCode']) ?? asText(data['code']);
      if (code) {
        log.info('Código de pareamento (legacy backend) recebido');
        const now = Date.now();
        set({
          pairingCode: code,
          pairingCodeData: {
            code,
            createdAt: new Date(now).toISOString(),
            expiresAt: new Date(now + PAIRING_CODE_TTL_MS).toISOString(),
          },
        });
      } else {
        log.info('Registro confirmado sem código (código local já gerado)');
      }
      set({ tvState: 'waiting_pairing', error: null });

      const { _pairingMetadataInterval, _webSocketService } = get();
      const held = _webSocketService?.getPairingCodeState().code;
      if (!_pairingMetadataInterval && held) {
        set({ pairingCodeMetadata: buildPairingCodeMetadata(held, codeObtainedAt()) });
      }
    },

    handleTvCodeGenerated(message: IncomingMessage): void {
      const code = asText(asRecord(message.data)['code']);
      if (!code) return;
      get()._webSocketService?.handlePairingCodeReceived(code);
      set({
        pairingCode: code,
        tvState: 'waiting_pairing',
        error: null,
        pairingCodeMetadata: buildPairingCodeMetadata(code, codeObtainedAt()),
      });
      ensureLayer2PollingActive(get().tvId, set, get, 'handleTvCodeGenerated');
    },

    handlePairingCompleted(message: IncomingMessage): void {
      const { pairingId, tvId } = asRecord(message.data);
      const { authenticated, tvState } = get();
      log.info('Confirmação final de pareamento recebida', { pairingId, tvId, tvState });
      if (authenticated && tvState === 'paired') {
        log.info('Pareamento bidirecional finalizado com sucesso');
        set({ ...withoutCode, error: null });
      } else {
        log.warn('Estado inconsistente na confirmação final de pareamento', { authenticated, tvState });
      }
    },

    handlePairingFailed(message: IncomingMessage): void {
      const { pairingId, tvId, ...data } = asRecord(message.data);
      const reason = asText(data['reason']) ?? asText(data['error']) ?? 'Falha desconhecida no pareamento';
      log.error('Pareamento falhou', { pairingId, tvId, reason });
      endAttempt(`Falha no pareamento: ${reason}`);
      const service = get()._webSocketService;
      if (!service) {
        log.warn('WebSocket service indisponível para notificar falha de pareamento');
        return;
      }
      guardedSync(log.error, 'Falha ao notificar servidor sobre pairing_failed', () =>
        service.sendStatusNotification('OFFLINE', 'pairing_failed'),
      );
    },

    handlePairingExpired(message: IncomingMessage): void {
      const { pairingId, tvId } = asRecord(message.data);
      log.warn('Pareamento expirou', { pairingId, tvId });
      endAttempt('Pareamento expirou - gere um novo código', withoutCode);
      log.info('Gerando novo código após expiração');
      get()
        .generateNewCode()
        .catch((error: unknown) =>
          log.warn('Falha ao gerar novo código após expiração', { error: errorText(error) }),
        );
    },

    handlePairingCancelled(message: IncomingMessage): void {
      const { pairingId, tvId, ...data } = asRecord(message.data);
      const reason = asText(data['reason']) ?? 'Cancelado pelo usuário';
      log.info('Pareamento cancelado', { pairingId, tvId, reason });
      endAttempt(`Pareamento cancelado: ${reason}`, withoutCode);
    },
  };
}
