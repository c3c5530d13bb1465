export interface KeyEvent {
  keyName: string;
  keyCode: number;
  action: 'down' | 'up';
  isBlocked: boolean;
}

/** Remote-control keys before the system sees them. Both block calls also switch the blocking on. */
export interface TVKeyEventModule {
  enableBlocking(): Promise<void>;
  disableBlocking(): Promise<void>;
  isBlockingEnabled(): Promise<boolean>;
  blockKey(name: string): Promise<void>;
  unblockKey(name: string): Promise<void>;
  blockSystemSettings(): Promise<void>;
  unblockSystemSettings(): Promise<void>;
  clearBlockedKeys(): Promise<void>;
  getBlockedKeys(): Promise<string[]>;
  getKnownKeys(): Promise<string[]>;
  getVersion?(): Promise<string>;
}

export interface PixelCopyScreenshot {
  isAvailable(): Promise<boolean>;
  /** The whole screen as Base64; the error may carry a `code`. */
  captureScreen(options: { format: 'jpg'; quality: number }): Promise<string>;
}

export interface UsbDevice {
  path: string;
  label: string;
}

export interface UsbMediaFile {
  path: string;
  filename: string;
  type: string;
  size: number;
  lastModified: number;
  extension: string;
}

export interface USBStorageModule {
  getConnectedUSBs(): Promise<UsbDevice[]>;
  listMediaFiles(path: string): Promise<UsbMediaFile[]>;
  checkPath(path: string): Promise<{ exists: boolean; isDirectory: boolean; isReadable: boolean }>;
  checkStoragePermission(): Promise<{ granted: boolean; sdkVersion: number; canRequest: boolean }>;
  requestStoragePermission(): Promise<{ granted: boolean; status: string }>;
  getConnectedUSBsWithRetry?(): Promise<UsbDevice[]>;
  getDeviceInfo?(): Promise<{
    detectedType: string;
    manufacturer: string;
    model: string;
    board: string;
    searchPaths: string[];
  }>;
  startUSBPolling?(): Promise<boolean>;
  stopUSBPolling?(): Promise<boolean>;
  isPollingActive?(): Promise<boolean>;
  runUSBDiagnostics?(): Promise<{ deviceCount: number; device: unknown }>;
  getUsbHostState?(): Promise<{
    available: boolean;
    deviceCount: number;
    massStorageCount: number;
    reason: string;
  }>;
}

export interface InstallCapabilities {
  currentVersionCode: number;
  signatureSha256: string;
  supportedAbis: string[];
  canSilentInstall: boolean;
  isDeviceOwner: boolean;
}

export interface NativeUpdateModule {
  getInstallCapabilities(): Promise<InstallCapabilities>;
  /** Takes a plain path. A successful silent install ends the process. */
  installApk(path: string, silent: boolean): Promise<unknown>;
  getLastInstallResult?(): Promise<{ status: string; message: string; at: number } | null>;
  clearLastInstallResult?(): Promise<void>;
  /** Hex in either letter case; empty when unknown. */
  getInstalledSignatureSha256?(): Promise<string | null>;
}

export interface RemoteAdbModule {
  /** Kills the command itself when its time is up. What it doesn't know may be absent or null. */
  execShell(
    command: string,
    timeoutMs: number,
  ): Promise<{
    success: boolean;
    output?: string | null;
    exitCode?: number | null;
    error?: string | null;
  }>;
  getStatus?(): Promise<unknown>;
  getVersion?(): Promise<string>;
  getPublicKey?(): Promise<string>;
  ensureAuthorized?(): Promise<boolean>;
}

/**
 * Everybody in the shop's network reaches it, and so does every website that a phone there has open. So it
 * - takes a file only from the phone whose code was accepted last, and one whole file for each code;
 * - refuses a request whose Host isn't its own address and port, or whose Origin is there and isn't;
 * - refuses a code that doesn't come as `application/json`, which another website can't send unasked;
 * - deletes at its start what nobody has taken over: a killed player may have left half a film.
 */
export interface LocalUploadServer {
  /** Without an address on the local network the message contains "IP local" or "NO_NETWORK". */
  start(): Promise<{ host: string; port: number }>;
  stop(): Promise<void>;
  resolveAuth(ticket: string, ok: boolean, attemptsLeft: number, reason: string | null): Promise<void>;
  setUploadAuthorized(authorized: boolean): Promise<void>;
  setPageHtml(html: string): Promise<void>;
  setMaxUploadBytes?(bytes: number): Promise<void>;
}

export interface AppHeartbeat {
  beat?(atMs: number, isForeground: boolean): Promise<void>;
  ensureWatchdogScheduled?(): Promise<void>;
  getMemoryInfo?(): Promise<{ totalBytes: number; usedBytes: number; usedPercent: number } | null>;
  /** `beacons` is the JSON text of a list. */
  getPendingBootBeacons?(): Promise<{ beacons: string; totalBoots: number } | null>;
  clearBootBeacons?(): Promise<boolean>;
}

/** The services of the application's own package, each under the name by which it is looked up. */
export interface NativeServiceTable {
  TVKeyEventModule: TVKeyEventModule;
  PixelCopyScreenshot: PixelCopyScreenshot;
  USBStorageModule: USBStorageModule;
  NativeUpdateModule: NativeUpdateModule;
  RemoteAdbModule: RemoteAdbModule;
  LocalUploadServer: LocalUploadServer;
  AppHeartbeat: AppHeartbeat;
}

export interface NativeServiceEvents {
  onTVKeyEvent: KeyEvent;
  USB_MOUNTED: { path: string };
  USB_UNMOUNTED: { path: string };
  localUploadAuthAttempt: { ticket: string; code: string };
  localUploadReceived: { tempPath: string; declaredType: string; declaredName: string; size: number };
}

export interface NativeServices {
  /** Null on a package that is older than the service. May throw. */
  find<Name extends keyof NativeServiceTable>(name: Name): NativeServiceTable[Name] | null;
  on<Event extends keyof NativeServiceEvents>(
    event: Event,
    listener: (payload: NativeServiceEvents[Event]) => void,
  ): () => void;
}
