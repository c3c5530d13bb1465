import { EVENT } from '../../../constants/events';
import { guardedSync } from '../../../lib/guarded';
import { asRecord, asText } from '../../../lib/records';
import { getLogger } from '../../../services/logging/getLogger';
import type { IncomingMessage } from '../../../services/websocket/socketTypes';
import { requestAndShowCode, showPairingCode } from '../pairing/pairingCode';
import { holdsLogin } from '../login/session';
import type { TVStoreApi } from '../state';
import type { HandlerTable } from './handlerTable';

const log = getLogger('auth-handlers');

/** The codes that the server pushes, and the ways in which a pairing attempt ends. */
export function createSessionHandlers(store: TVStoreApi): HandlerTable {
  /** The code that was tried is of no use any more. Late words about it mean nothing to a paired screen. */
  const replaceCode = (context: string) => void requestAndShowCode(store, context, { isReplacement: true });

  return {
    [EVENT.PAIRING_CODE_UPDATED](message: IncomingMessage) {
      const pairingCode = asText(asRecord(message.data)['pairingCode']);
      if (!pairingCode) return;
      showPairingCode(store, pairingCode);
    },

    [EVENT.TV_REGISTER_RESPONSE](message: IncomingMessage) {
      const data = asRecord(message.data);
      log.info('Resposta de registro recebida (authHandlers)', { success: data['success'] });
      // An answer that was overtaken by the pairing: it would take a playing screen off its playlist.
      if (holdsLogin(store.getState())) return;
      if (!data['success']) {
        const error = asText(data['error']) ?? 'Falha no registro da TV';
        log.error('Erro no registro da TV', { error });
        return;
      }
      const code = asText(data['pairingCode']) ?? asText(data['code']);
      if (code) showPairingCode(store, code);
      else log.info('Registro confirmado sem código (código local já gerado)');
    },

    [EVENT.TV_CODE_GENERATED](message: IncomingMessage) {
      const code = asText(asRecord(message.data)['code']);
      if (!code) return;
      showPairingCode(store, code);
    },

    [EVENT.PAIRING_COMPLETED](message: IncomingMessage) {
      const { pairingId, tvId } = asRecord(message.data);
      log.info('Confirmação final de pareamento recebida', { pairingId, tvId });
    },

    [EVENT.PAIRING_FAILED](message: IncomingMessage) {
      const { pairingId, tvId, ...data } = asRecord(message.data);
      const reason = asText(data['reason']) ?? asText(data['error']) ?? 'Falha desconhecida no pareamento';
      log.error('Pareamento falhou', { pairingId, tvId, reason });
      if (holdsLogin(store.getState())) return;
      replaceCode('handlePairingFailed');
      const { _webSocketService: service } = store.getState();
      guardedSync(log.error, 'Falha ao notificar servidor sobre pairing_failed', () =>
        service?.sendStatusNotification('OFFLINE', 'pairing_failed'),
      );
    },

    [EVENT.PAIRING_EXPIRED](message: IncomingMessage) {
      const { pairingId, tvId } = asRecord(message.data);
      log.warn('Pareamento expirou', { pairingId, tvId });
      replaceCode('handlePairingExpired');
    },

    [EVENT.PAIRING_CANCELLED](message: IncomingMessage) {
      const { pairingId, tvId, ...data } = asRecord(message.data);
      const reason = asText(data['reason']) ?? 'Cancelado pelo usuário';
      log.info('Pareamento cancelado', { pairingId, tvId, reason });
      replaceCode('handlePairingCancelled');
    },
  };
}
