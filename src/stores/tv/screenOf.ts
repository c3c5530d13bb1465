import { isContentMissing } from '../../services/player/contentNotice';
import { resolveVisibleMediaId } from '../../services/proofOfPlay/visualMediaTracker';
import type { Screen, TVOperationalSnapshot } from '../../services/screen';
import { renewWhenExpired } from './login/renewLogin';
import { resumeAfterShutdown } from './start/prepareForReload';
import { applyPairingResult } from './pairing/applyPairingResult';
import { requestAndShowCode } from './pairing/pairingCode';
import { shouldConnectToBackend, useLocalModeStore } from '../localModeStore';
import { isAllOutOfSchedule, showsPage, viewOf } from '../shownView';
import { sendToServer } from './sendToServer';
import { holdsLogin } from './login/session';
import type { TVStoreApi, TVStoreState } from './state';
import { performFactoryReset } from './tvResetService';

/** What the server calls the states of a screen that shows no content. */
const OPERATIONAL_STATES: Partial<Record<TVStoreState['tvState'], string>> = {
  playing: 'IDLE',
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
    get awaitsPairing() {
      const state = store.getState();
      return !holdsLogin(state) && !state.removalInProgress;
    },
    get isOnItsOwn() {
      return useLocalModeStore.getState().hydrated && !shouldConnectToBackend();
    },
    get isConnected() {
      return store.getState().connected;
    },
    get canReport() {
      const state = store.getState();
      return state.connected && state._isIntroduced && holdsLogin(state);
    },
    get activity() {
      return activityOf(store.getState());
    },
    get awaitsFirstFile() {
      const { medias, _rawMedias: rawMedias } = store.getState();
      const facts = { activeCount: medias.length, rawMedias };
      return medias.length === 0 && rawMedias.length > 0 && !isAllOutOfSchedule(facts);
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

    checkLoginExpiry: () => renewWhenExpired(store, 'heartbeat'),
    takePairing: (result, source) => applyPairingResult(store, result, source),
    replacePairingCode: (reason) => requestAndShowCode(store, reason, { isReplacement: true }),
    factoryReset: (reason) => performFactoryReset(store, { reason }),
  };
}

/** What people see, in the server's words. */
function activityOf(state: TVStoreState): TVOperationalSnapshot {
  const view = isContentMissing() ? null : viewOf(state);
  const { tvState } = state;
  const currentMediaId = resolveVisibleMediaId({ ...state, playlistVisible: view === 'media' });
  const isPlaying = currentMediaId !== null || (view !== null && showsPage(view));
  return {
    operationalState: isPlaying ? 'PLAYING' : (OPERATIONAL_STATES[tvState] ?? tvState),
    currentMediaId,
    isPlaying,
  };
}
