import type { PairingResult } from './auth/authTokenResponse';

export interface ReconnectOptions {
  /** For so long after it, another request with the same reason is ignored. */
  cooldownMs?: number;
  immediate?: boolean;
  forceDisconnect?: boolean;
}

/** What the screen is doing, as status notices and heartbeats report it. */
export interface TVOperationalSnapshot {
  operationalState: string;
  currentMediaId: string | null;
  isPlaying: boolean;
}

/** All that the services know of the screen that they work for, and the few things that they may ask of it. */
export interface Screen {
  readonly tvId: string;
  readonly token: string | null;
  readonly userId: string | null;
  /** It belongs to an account and holds a login. */
  readonly isAuthenticated: boolean;
  /** It belongs to no account, and isn't just leaving one: it is to show a pairing code. */
  readonly awaitsPairing: boolean;
  /** It has no account and wants none, or hasn't been asked yet: nothing goes to the server. */
  readonly isOnItsOwn: boolean;
  /** Its socket is open. */
  readonly isConnected: boolean;
  /** The server has heard on this connection whose screen it is. It drops the reports of a stranger. */
  readonly canReport: boolean;
  readonly activity: TVOperationalSnapshot;
  /** It has a playlist, and no file of it yet. */
  readonly awaitsFirstFile: boolean;
  /** It rests, for a restart or an installation: nobody is to start anything. */
  readonly isShuttingDown: boolean;

  /** False when there is no connection, or when it didn't take the message. `timestamp` is now unless given. */
  send(type: string, data: unknown, timestamp?: string): boolean;
  requestReconnect(reason: string, options?: ReconnectOptions): void;
  refreshMediasNow(reason: string, force?: boolean): Promise<void>;
  /** Has the player start the item that it shows anew. */
  refreshCurrentMedia(): void;

  /** Videos stand still for as long as it is set: an update is being downloaded. */
  setUpdateDownloading(isDownloading: boolean): void;
  /** Has the players let go of their decoders, and play again. The connection stays. */
  setShuttingDown(isShuttingDown: boolean): void;
  /** Brings the whole screen to rest before its logic restarts. Rejects when that fails. */
  prepareForReload(signal?: AbortSignal): Promise<void>;
  /** Takes the shutdown back, however far it came, when no restart follows. */
  resumeAfterShutdown(): Promise<void>;

  /** Renews a login whose time is up. Called with each sign of life, and seldom does anything. */
  checkLoginExpiry(): Promise<void>;
  /** Makes the screen part of the account that has paired it. The source is for the log. */
  takePairing(result: PairingResult, source: string): Promise<void>;
  /** Has another pairing code shown in place of one that is of no use any more. False when there is none to be had now. */
  replacePairingCode(reason: string): Promise<boolean>;
  /** Has the screen forget its account. Goes on by itself until it is done. */
  factoryReset(reason: string): Promise<void>;
}

const NOBODY: Screen = {
  tvId: '',
  token: null,
  userId: null,
  isAuthenticated: false,
  awaitsPairing: false,
  isOnItsOwn: false,
  isConnected: false,
  canReport: false,
  activity: { operationalState: 'UNKNOWN', currentMediaId: null, isPlaying: false },
  awaitsFirstFile: false,
  isShuttingDown: false,
  send: () => false,
  requestReconnect: () => undefined,
  refreshMediasNow: async () => undefined,
  refreshCurrentMedia: () => undefined,
  setUpdateDownloading: () => undefined,
  setShuttingDown: () => undefined,
  prepareForReload: async () => undefined,
  resumeAfterShutdown: async () => undefined,
  checkLoginExpiry: async () => undefined,
  takePairing: async () => undefined,
  replacePairingCode: async () => false,
  factoryReset: async () => undefined,
};

/** The screen of this process. Services take it as the default of a constructor argument; a test hands in its own. */
export const screen: Screen = { ...NOBODY };

/** Called once, by the central store. Its getters stay getters: whoever reads the screen reads the store. */
export function fillScreen(owner: Screen): void {
  Object.defineProperties(screen, Object.getOwnPropertyDescriptors(owner));
}

/** @public For reports that go past `httpService`, which brings the token along. */
export const getTVStoreToken = (): string | null => screen.token;
