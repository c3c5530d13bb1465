import type { TVConfigMode } from '../../constants/configModes';
import type { TvState } from '../../constants/events';
import type { BackendDeviceInfo } from '../../services/device/deviceInfo';
import type { PriceTableRecord } from '../../services/http/httpService';
import type { Media } from '../../services/media/Media';
import type { MediaController } from '../../services/playlist/MediaController';
import type { MediaService } from '../../services/playlist/MediaService';
import type { ReconnectOptions } from '../../services/screen';
import type { AuthenticationService } from '../../services/websocket/AuthenticationService';
import type { ShownPairingCode } from '../../services/websocket/PairingCodeManager';
import type { IncomingMessage } from '../../services/websocket/socketTypes';
import type { WebSocketService } from '../../services/websocket/WebSocketService';

export type Timer = ReturnType<typeof setTimeout>;

export interface PriceTableCache {
  tvId: string;
  data: PriceTableRecord;
  timestamp: number;
  version: string;
}

interface ConnectionState {
  connected: boolean;
  connecting: boolean;
  /** Follows from the rest: see `tvStateOf`. */
  readonly tvState: TvState;
  error: string | null;
  /** Since a connection last held. */
  reconnectAttempts: number;
  _streamingModeTimeout: Timer | null;
  /** In uptime: when the connection opened last. */
  _connectedAt: number;
  /** The screen has said on this connection who it is, or asked for a code. */
  _isIntroduced: boolean;
  /** In uptime. */
  _lastReconnectRequestAt: number;
  _lastReconnectReason: string | null;
}

interface AuthenticationState {
  authenticated: boolean;
  token: string | null;
  userId: string | null;
  tvId: string;
  expiresAt: string | null;
  /** In uptime: when the screen last got a token. */
  _tokenIssuedAt: number | null;
  /** A factory reset is running. Until it is done, no stored login is loaded: it may be on its way out. */
  removalInProgress: boolean;
  /** Since the screen last belonged to an account. */
  _resetsInARow: number;
  /** Looks again at a login that the server has refused just after a connection. */
  _loginRecheckTimer: Timer | null;
  /** Since it last belonged to an account: nobody wants its old pairing back. */
  _wasRemoved: boolean;
  /** How often in a row the server didn't know this device, and when it said so last, in uptime. */
  _deviceMisses: number;
  _deviceMissedAt: number;
  _isRecentOTAReload: boolean;
}

interface PlaylistState {
  /** What is played: the list within its schedule. */
  medias: readonly Media[];
  currentMediaIndex: number;
  /** The server's list before that filter. */
  _rawMedias: readonly Media[];
  /** Counts the showings: raised each time that an item is to start from its beginning, also the same one again. */
  playbackRefreshNonce: number;
  _mediaSyncInterval: Timer | null;
}

interface PriceTableState {
  configMode: TVConfigMode;
  priceTable: PriceTableRecord | null;
  priceTableCache: PriceTableCache | null;
  priceTableCacheExpired: boolean;
  priceTableCacheAge: number;
  _priceTableFetchTimeout: Timer | null;
  isRefreshingPriceTable: boolean;
}

/** The services of the current connection, made anew by each `initialize`. */
interface ServiceHandles {
  _webSocketService: WebSocketService | null;
  _authService: AuthenticationService | null;
  _mediaController: MediaController | null;
  _mediaService: MediaService | null;
}

interface ShutdownState {
  isShuttingDown: boolean;
  _isPreparingReload: boolean;
  _decoderReleasePromise: Promise<void> | null;
  _decoderReleaseResolver: (() => void) | null;
  isOTADownloading: boolean;
  isScreenLocked: boolean;
}

/** What the central store holds. Fields that begin with "_" are the system's own; no screen selects them. */
export type TVStoreState = ConnectionState &
  AuthenticationState &
  ShownPairingCode &
  PlaylistState &
  PriceTableState &
  ServiceHandles &
  ShutdownState;

export interface InitializationActions {
  initialize(deviceInfo: BackendDeviceInfo): Promise<void>;
  /** Leaves the store without a connection, a login and a playlist. What is stored stays for the next `initialize`. */
  reset(): Promise<void>;
  loadPersistedAuthData(): Promise<boolean>;
  prepareForReload(signal?: AbortSignal): Promise<void>;
  /** The player's word that it has let go of its decoder, for which a restart waits. */
  tellDecoderReleased(): void;
}

export interface MessageActions {
  /** Does what a message of the server asks for. Never throws. */
  _handleWebSocketMessage(message: IncomingMessage): void;
}

export interface ConnectionActions {
  connect(): void;
  disconnect(): void;
  requestReconnect(reason?: string, options?: ReconnectOptions): void;
  forceReconnection(): void;
  immediateReconnect(): void;
}

export interface PairingActions {
  generateNewCode(): Promise<void>;
  clearPairingCode(): void;
}

export interface MediaActions {
  nextMedia(): void;
  previousMedia(): void;
  goToMedia(index: number): void;
  skipToNextCached(): boolean;
  /** Files that the list didn't know of. */
  takeFiles(medias: readonly Media[]): void;
  /** Has the player start the item that it shows anew. */
  refreshCurrentMedia(): void;
}

export interface MediaSyncActions {
  startMediaSyncScheduler(): void;
  stopMediaSyncScheduler(): void;
  refreshMediasNow(reason: string, force?: boolean): Promise<void>;
}

export interface LockActions {
  applyScreenLock(locked: boolean): void;
  restorePersistedScreenLock(): Promise<void>;
}

export interface PriceTableActions {
  /** Never rejects. A quiet one shows nothing while it runs: nobody waits for it. */
  fetchPriceTable(retries?: number, options?: { isQuiet?: boolean }): Promise<void>;
  switchToConfigMode(mode: TVConfigMode): Promise<void>;
  hydratePriceTableFromCache(): Promise<void>;
}

export type TVStoreActions = InitializationActions &
  ConnectionActions &
  PairingActions &
  MediaActions &
  MediaSyncActions &
  LockActions &
  PriceTableActions &
  MessageActions;

export type TVStore = TVStoreState & TVStoreActions;

export type TVStorePatch = Partial<Omit<TVStoreState, 'tvState'>>;

/** What everybody gets who works on the store. */
export interface TVStoreApi {
  getState(): TVStore;
  /** Merges the given fields, at once. */
  setState(patch: TVStorePatch): void;
}

export const initialState: TVStoreState = {
  connected: false,
  connecting: false,
  tvState: 'initializing',
  error: null,
  reconnectAttempts: 0,
  _streamingModeTimeout: null,
  _connectedAt: -Infinity,
  _isIntroduced: false,
  _lastReconnectRequestAt: -Infinity,
  _lastReconnectReason: null,

  authenticated: false,
  token: null,
  userId: null,
  tvId: '',
  expiresAt: null,
  _tokenIssuedAt: null,
  removalInProgress: false,
  _resetsInARow: 0,
  _loginRecheckTimer: null,
  _wasRemoved: false,
  _deviceMisses: 0,
  _deviceMissedAt: 0,
  _isRecentOTAReload: false,

  pairingCode: '',
  pairingCodeMetadata: null,
  isGeneratingCode: false,
  codeGenerationError: null,

  medias: [],
  currentMediaIndex: 0,
  _rawMedias: [],
  playbackRefreshNonce: 0,
  _mediaSyncInterval: null,

  configMode: 'playlist',
  priceTable: null,
  priceTableCache: null,
  priceTableCacheExpired: false,
  priceTableCacheAge: 0,
  _priceTableFetchTimeout: null,
  isRefreshingPriceTable: false,

  _webSocketService: null,
  _authService: null,
  _mediaController: null,
  _mediaService: null,

  isShuttingDown: false,
  _isPreparingReload: false,
  _decoderReleasePromise: null,
  _decoderReleaseResolver: null,
  isOTADownloading: false,
  isScreenLocked: false,
};
