import type { TVConfigMode } from '../../constants/configModes';
import type { TvState } from '../../constants/events';
import type { BackendDeviceInfo } from '../../services/device/deviceInfo';
import type { PriceTableRecord } from '../../services/http/httpService';
import type { Media } from '../../services/media/Media';
import type { MediaController } from '../../services/media/MediaController';
import type { MediaService } from '../../services/media/MediaService';
import type { StreamingMode } from '../../services/queue/batchEligibility';
import type { AuthenticationService } from '../../services/websocket/AuthenticationService';
import type { IncomingMessage, SocketEnvelope } from '../../services/websocket/socketTypes';
import type { WebSocketService } from '../../services/websocket/WebSocketService';

export type Timer = ReturnType<typeof setTimeout>;

/** The pairing code as the server issued it; times are ISO 8601. */
export interface PairingCodeData {
  code: string;
  createdAt: string;
  expiresAt: string;
}

/** The shown code's countdown; times are milliseconds since the epoch, the remainder whole seconds. */
export interface PairingCodeMetadata {
  code: string;
  createdAt: number;
  expiresAt: number;
  isExpired: boolean;
  timeRemaining: number;
}

export interface PriceTableCache {
  tvId: string;
  data: PriceTableRecord;
  timestamp: number;
  version: string;
}

interface ConnectionState {
  connected: boolean;
  connecting: boolean;
  tvState: TvState;
  error: string | null;
  /** Requests for a new connection since the last deliberate disconnect. */
  reconnectAttempts: number;
  streamingMode: StreamingMode;
  _streamingModeTimeout: Timer | null;
  _isConnecting: boolean;
  _lastConnectAttempt: number;
  _lastReconnectRequestAt: number;
  _lastReconnectReason: string | null;
  /** Another way to send, which nothing sets today; a reader that finds none sends nothing. */
  _connectionManager: { sendMessage(envelope: SocketEnvelope): boolean } | null;
}

interface AuthenticationState {
  authenticated: boolean;
  token: string | null;
  userId: string | null;
  tvId: string;
  expiresAt: string | null;
  _tokenIssuedAt: number | null;
  /** Until then stored credentials aren't loaded: they may be on their way out. */
  _suppressPersistedAuthHydrationUntil: number | null;
  _disableAuthHydration: boolean;
  /** An unpair and factory reset is running. */
  removalInProgress: boolean;
  _isInitializing: boolean;
  _isRecentOTAReload: boolean;
}

interface PairingState {
  pairingCode: string;
  pairingCodeData: PairingCodeData | null;
  pairingCodeMetadata: PairingCodeMetadata | null;
  _pairingMetadataInterval: Timer | null;
  isGeneratingCode: boolean;
  codeGenerationError: string | null;
}

interface PlaylistState {
  /** What is played: the list within its schedule. */
  medias: readonly Media[];
  currentMediaIndex: number;
  /** The server's list before that filter. */
  _rawMedias: readonly Media[];
  /** Raised to make the player start the same item again. */
  playbackRefreshNonce: number;
  _mediaSyncInterval: Timer | null;
}

interface PriceTableState {
  configMode: TVConfigMode;
  priceTable: PriceTableRecord | null;
  priceTableCache: PriceTableCache | null;
  priceTableCacheExpired: boolean;
  priceTableCacheAge: number;
  _lastPriceTableFetch: number;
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
  PairingState &
  PlaylistState &
  PriceTableState &
  ServiceHandles &
  ShutdownState;

export interface ReconnectOptions {
  cooldownMs?: number;
  immediate?: boolean;
  forceDisconnect?: boolean;
}

export interface InitializationActions {
  initialize(deviceInfo: BackendDeviceInfo): Promise<void>;
  reset(): Promise<void>;
  loadPersistedAuthData(): Promise<boolean>;
  prepareForReload(signal?: AbortSignal): Promise<void>;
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
  fetchPriceTable(retries?: number): Promise<void>;
  switchToConfigMode(mode: TVConfigMode): Promise<void>;
  hydratePriceTableFromCache(): Promise<void>;
}

export type TVStoreActions = InitializationActions &
  ConnectionActions &
  PairingActions &
  MediaActions &
  MediaSyncActions &
  LockActions &
  PriceTableActions & { refreshCurrentMedia(): void };

export type TVStore = TVStoreState & TVStoreActions;

/** Merges the given fields, at once. */
export type SetTVStore = (patch: Partial<TVStoreState>) => void;
export type GetTVStore = () => TVStore;

export const initialState: TVStoreState = {
  connected: false,
  connecting: false,
  tvState: 'initializing',
  error: null,
  reconnectAttempts: 0,
  streamingMode: 'idle',
  _streamingModeTimeout: null,
  _isConnecting: false,
  _lastConnectAttempt: 0,
  _lastReconnectRequestAt: 0,
  _lastReconnectReason: null,
  _connectionManager: null,

  authenticated: false,
  token: null,
  userId: null,
  tvId: '',
  expiresAt: null,
  _tokenIssuedAt: null,
  _suppressPersistedAuthHydrationUntil: null,
  _disableAuthHydration: false,
  removalInProgress: false,
  _isInitializing: false,
  _isRecentOTAReload: false,

  pairingCode: '',
  pairingCodeData: null,
  pairingCodeMetadata: null,
  _pairingMetadataInterval: null,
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
  _lastPriceTableFetch: 0,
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
