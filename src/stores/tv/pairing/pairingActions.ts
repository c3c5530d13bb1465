import { pairingPolling } from '../../../services/pairing/PairingPolling';
import { holdsLogin } from '../session';
import type { PairingActions, TVStoreApi } from '../state';
import { stopTimers } from '../stopTimers';
import { requestAndShowCode } from './pairingCode';

/** What a person at the pairing screen can do. */
export function createPairingActions(store: TVStoreApi): PairingActions {
  return {
    async generateNewCode() {
      const state = store.getState();
      if (holdsLogin(state)) return;
      if (!state.connected) {
        store.setState({
          error: 'WebSocket não conectado',
          codeGenerationError: 'WebSocket não conectado. Verifique sua conexão.',
        });
        return;
      }
      pairingPolling.allowAgain();
      await requestAndShowCode(store, 'generateNewCode');
    },

    clearPairingCode() {
      stopTimers(store, '_pairingMetadataInterval');
      store.setState({ pairingCode: '', pairingCodeMetadata: null, error: null });
    },
  };
}
