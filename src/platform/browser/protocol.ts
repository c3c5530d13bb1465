import type { DownloadResult, FileInfo } from '../files';
import type { BuildFacts, HardwareFacts } from '../hardware';
import type { PermissionAnswer } from '../application';
import type { NativeServiceEvents, NativeServiceTable } from '../nativeServices';
import type { WifiReading, WifiScanEntry } from '../network';
import type { UpdateFetch, UpdateManifest } from '../updater';

/** Calls of a native service under names such as "AppHeartbeat.beat". */
type CallsOf<
  Name extends keyof NativeServiceTable,
  Method extends keyof NativeServiceTable[Name] & string,
> = {
  [Each in Method as `${Name}.${Each}`]: NonNullable<NativeServiceTable[Name][Each]>;
};

type NativeCalls = CallsOf<
  'AppHeartbeat',
  'beat' | 'ensureWatchdogScheduled' | 'getMemoryInfo' | 'getPendingBootBeacons' | 'clearBootBeacons'
> &
  CallsOf<
    'LocalUploadServer',
    'start' | 'stop' | 'resolveAuth' | 'setUploadAuthorized' | 'setPageHtml' | 'setMaxUploadBytes'
  > &
  CallsOf<
    'NativeUpdateModule',
    | 'getInstallCapabilities'
    | 'installApk'
    | 'getLastInstallResult'
    | 'clearLastInstallResult'
    | 'getInstalledSignatureSha256'
  > &
  CallsOf<'RemoteAdbModule', 'execShell'> &
  CallsOf<
    'USBStorageModule',
    | 'getConnectedUSBs'
    | 'listMediaFiles'
    | 'checkPath'
    | 'checkStoragePermission'
    | 'requestStoragePermission'
  >;

export const SCENES = ['player', 'application', 'home', 'settings', 'question', 'standby'] as const;
/** What lies in front of the player on the simulated television. */
export type Scene = (typeof SCENES)[number];

/** What happens to the television, apart from what its native services tell. */
export interface TelevisionEvents {
  SCENE: { scene: Scene };
  /** The logic stands still for so long, and with hardly a breath between as often as said. */
  FREEZE: { ms: number; times: number };
  /** The device's guess, whatever the network does. */
  INTERNET: { isReachable: boolean };
  /** The television has joined a network, or has none any more. */
  WIFI: { isJoined: boolean };
  /** Somebody has set the date. */
  DATE: { aheadMs: number };
  /** The package's watchdog ends the process and starts a new one. */
  RESTART: null;
}

export type DeviceEvents = NativeServiceEvents & TelevisionEvents;

interface DownloadOrder {
  url: string;
  to: string;
  headers: Readonly<Record<string, string>>;
  resume: boolean;
  md5: boolean;
  idleTimeoutMs: number;
}

/** What a page asks of the device process. Everything that goes in and comes back is JSON. */
interface DeviceOperations extends NativeCalls {
  'storage.get'(key: string): Promise<string | null>;
  'storage.keys'(): Promise<string[]>;
  'storage.getMany'(keys: readonly string[]): Promise<[key: string, value: string][]>;
  'storage.setMany'(entries: readonly [key: string, value: string][]): Promise<void>;
  'storage.removeMany'(keys: readonly string[]): Promise<void>;
  'secureStorage.get'(key: string): Promise<string | null>;
  'secureStorage.set'(key: string, value: string): Promise<void>;
  'secureStorage.delete'(key: string): Promise<void>;
  'files.info'(path: string, withMd5: boolean): Promise<FileInfo>;
  'files.readText'(path: string): Promise<string>;
  'files.writeText'(path: string, text: string): Promise<void>;
  'files.readBase64'(path: string, range: { position: number; length: number } | null): Promise<string>;
  'files.writeBase64'(path: string, base64: string): Promise<void>;
  'files.makeDirectory'(path: string): Promise<void>;
  'files.list'(path: string): Promise<string[]>;
  'files.move'(from: string, to: string): Promise<void>;
  'files.delete'(path: string): Promise<void>;
  'files.sha256'(path: string): Promise<string | null>;
  'files.freeSpace'(): Promise<number>;
  'files.totalSpace'(): Promise<number>;
  /** Reports its progress, and ends early when the call is cancelled. */
  'files.download'(order: DownloadOrder): Promise<DownloadResult>;
  /** Null when the server offers no other logic than the running one. */
  'updater.check'(): Promise<UpdateManifest | null>;
  'updater.fetch'(): Promise<UpdateFetch>;
  /** The player wants to come to the front, and isn't told whether it may. */
  'intents.openApplication'(packageId: string): Promise<void>;
  /** Answers as soon as the screen has opened. */
  'intents.startActivity'(action: string): Promise<void>;
  /** Whoever is there presses OK or Back on what lies in front of the player. */
  'intents.leaveScreen'(isYes: boolean): Promise<void>;
  'permissions.hasFineLocation'(): Promise<boolean>;
  /** Takes as long as whoever is asked. */
  'permissions.requestFineLocation'(): Promise<PermissionAnswer>;
  'wifi.isEnabled'(): Promise<boolean>;
  'wifi.setEnabled'(enabled: boolean): Promise<void>;
  'wifi.rescan'(): Promise<WifiScanEntry[] | null>;
  'wifi.lastScan'(): Promise<WifiScanEntry[]>;
  'wifi.connect'(ssid: string, password: string): Promise<void>;
  'wifi.disconnect'(): Promise<boolean>;
  'wifi.current'(): Promise<WifiReading>;
  'keepAwake.acquire'(tag: string): Promise<void>;
  'keepAwake.release'(tag: string): Promise<void>;
  /** Lower-case hex of a text's UTF-8 bytes; browsers have no MD5. */
  md5(text: string): Promise<string>;
}

export type OperationName = keyof DeviceOperations;
export type Arguments<Name extends OperationName> = Parameters<DeviceOperations[Name]>;
export type Result<Name extends OperationName> = Awaited<ReturnType<DeviceOperations[Name]>>;

export type PageMessage = { id: number; call: string; args: readonly unknown[] } | { cancel: number };

export type DeviceMessage =
  | { id: number; result: unknown }
  | { id: number; error: string }
  | { id: number; progress: { written: number; total: number | null } }
  | {
      [Name in keyof DeviceEvents]: { event: Name; payload: DeviceEvents[Name] };
    }[keyof DeviceEvents];

/** What must be readable before anything is loaded, put into the page by the simulator. */
export interface DeviceFacts {
  build: BuildFacts;
  hardware: Omit<HardwareFacts, 'androidId' | 'installedAt' | 'uptime'> & {
    androidId: string;
    installedAt: string;
    startedAt: string;
  };
  channel: string | null;
  runtimeVersion: string | null;
  /** The running update of the logic; null while it is the package's own. */
  update: UpdateManifest | null;
  documentDirectory: string;
  cacheDirectory: string;
  scene: Scene;
  androidApiLevel: number;
  /** What its package was built with. */
  hasWifiControl: boolean;
  hasKeyService: boolean;
  hasUploadServer: boolean;
  isWifiJoined: boolean;
  /** By how much its date is ahead of the machine's. */
  dateAheadMs: number;
}

declare global {
  var simulatedDevice: DeviceFacts | undefined;
}
