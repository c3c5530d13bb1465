import type { Screen } from '../../services/screen';
import { resumeAfterShutdown } from './start/prepareForReload';
import { applyPairingResult } from './pairing/applyPairingResult';
import { requestAndShowCode } from './pairing/pairingCode';
import { clampMediaIndex } from './playlist/mediaLists';
import { sendToServer } from './sendToServer';
import { holdsLogin } from './session';
import type { TVStoreApi, TVStoreState } from './state';
import { performFactoryReset } from './tvResetService';

/** What the server calls the store's states. */
const OPERATIONAL_STATES: Partial<Record<TVStoreState['tvState'], string>> = {
  playing: 'PLAYING',
  paired: 'IDLE',
  connecting: 'CONNECTING',
  waiting_pairing: 'PAIRING',
  error: 'ERROR',
};

/** The store as the services see it. */
export function screenOf(store: TVStoreApi): Screen {
  return {
    get tvId() {
      return store.getState().tvId;
    },
    get token() {
      return store.getState().token;
    },
    get userId() {
      return store.getState().userId;
    },
    get isAuthenticated() {
      return holdsLogin(store.getState());
    },
    get isConnected() {
      return store.getState().connected;
    },
    get canReport() {
      const state = store.getState();
      return state.connected && state._isIntroduced && holdsLogin(state);
    },
    get activity() {
      const { tvState, medias, currentMediaIndex } = store.getState();
      return {
        operationalState: OPERATIONAL_STATES[tvState] ?? tvState,
        currentMediaId: medias[clampMediaIndex(medias.length, currentMediaIndex)]?.id ?? null,
        isPlaying: tvState === 'playing',
      };
    },

    get isShuttingDown() {
      return store.getState().isShuttingDown;
    },
    setUpdateDownloading: (isOTADownloading) => store.setState({ isOTADownloading }),
    setShuttingDown: (isShuttingDown) => store.setState({ isShuttingDown }),
    prepareForReload: (signal) => store.getState().prepareForReload(signal),
    resumeAfterShutdown: () => resumeAfterShutdown(store),
    send: (type, data, timestamp) => sendToServer(store, type, data, timestamp),
    requestReconnect: (reason, options) => store.getState().requestReconnect(reason, options),
    refreshMediasNow: (reason, force) => store.getState().refreshMediasNow(reason, force),
    refreshCurrentMedia: () => store.getState().refreshCurrentMedia(),

    takePairing: (result, source) => applyPairingResult(store, result, source),
    replacePairingCode: (reason) => requestAndShowCode(store, reason, { isReplacement: true }),
    factoryReset: (reason) => performFactoryReset(store, { reason }),
  };
}
