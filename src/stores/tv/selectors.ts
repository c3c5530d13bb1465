import type { TVStore } from './state';

export const selectConnected = (state: TVStore) => state.connected;
export const selectAuthenticated = (state: TVStore) => state.authenticated;
export const selectTvState = (state: TVStore) => state.tvState;
export const selectTvId = (state: TVStore) => state.tvId;
export const selectToken = (state: TVStore) => state.token;
export const selectUserId = (state: TVStore) => state.userId;
export const selectError = (state: TVStore) => state.error;
/** It hasn't got as far as a connection. */
export const selectHasFailedToStart = (state: TVStore) =>
  state.error !== null && state._webSocketService === null;
export const selectReconnectAttempts = (state: TVStore) => state.reconnectAttempts;
export const selectConfigMode = (state: TVStore) => state.configMode;
export const selectPairingCode = (state: TVStore) => state.pairingCode;
export const selectPriceTable = (state: TVStore) => state.priceTable;
export const selectIsShuttingDown = (state: TVStore) => state.isShuttingDown;
export const selectIsScreenLocked = (state: TVStore) => state.isScreenLocked;
export const selectPriceTableCacheExpired = (state: TVStore) => state.priceTableCacheExpired;
export const selectIsOTADownloading = (state: TVStore) => state.isOTADownloading;
export const selectIsRefreshingPriceTable = (state: TVStore) => state.isRefreshingPriceTable;
export const selectPlaybackRefreshNonce = (state: TVStore) => state.playbackRefreshNonce;
export const selectMedias = (state: TVStore) => state.medias;
/** The server's list, also what isn't to be played now. */
export const selectRawMedias = (state: TVStore) => state._rawMedias;
/** The item on the screen. */
export const selectCurrentMedia = ({
  medias,
  currentMediaIndex,
}: Pick<TVStore, 'medias' | 'currentMediaIndex'>) => medias[currentMediaIndex] ?? null;

export const selectConnect = (state: TVStore) => state.connect;
export const selectInitialize = (state: TVStore) => state.initialize;
export const selectLoadPersistedAuthData = (state: TVStore) => state.loadPersistedAuthData;
export const selectRequestReconnect = (state: TVStore) => state.requestReconnect;
export const selectImmediateReconnect = (state: TVStore) => state.immediateReconnect;
export const selectRefreshMediasNow = (state: TVStore) => state.refreshMediasNow;
export const selectGenerateNewCode = (state: TVStore) => state.generateNewCode;
export const selectClearPairingCode = (state: TVStore) => state.clearPairingCode;
export const selectFetchPriceTable = (state: TVStore) => state.fetchPriceTable;
export const selectHydratePriceTableFromCache = (state: TVStore) => state.hydratePriceTableFromCache;
export const selectRefreshCurrentMedia = (state: TVStore) => state.refreshCurrentMedia;
