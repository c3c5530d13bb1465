import { getLogger } from '../../../services/logging/getLogger';
import { pairingPolling } from '../../../services/pairing/PairingPolling';
import { holdsLogin } from '../login/session';
import type { PairingActions, TVStoreApi } from '../state';
import { requestAndShowCode } from './pairingCode';

const log = getLogger('tv-store');

/** What a person at the pairing screen can do. */
export function createPairingActions(store: TVStoreApi): PairingActions {
  return {
    async generateNewCode() {
      const { connected, _webSocketService: service } = store.getState();
      if (holdsLogin(store.getState())) return;
      if (!connected) {
        service?.pairing.sayThatNetworkIsMissing('WebSocket não conectado. Verifique sua conexão.');
        // With a connection the code comes by itself.
        store.getState().requestReconnect('generate_new_code', { cooldownMs: 1000 });
        return;
      }
      log.info('Gerando novo código de pareamento');
      pairingPolling.clearPairingPermanentStop();
      await requestAndShowCode(store, 'generateNewCode');
    },

    clearPairingCode() {
      log.debug('Limpando código de pareamento');
      store.getState()._webSocketService?.pairing.invalidatePairingCode();
      store.setState({ error: null });
    },
  };
}
