import type { DownloadResult, FileInfo } from '../files';
import type { BuildFacts, HardwareFacts } from '../hardware';
import type { NativeServiceEvents, NativeServiceTable } from '../nativeServices';
import type { UpdateManifest } from '../updater';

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

export interface DownloadOrder {
  url: string;
  to: string;
  headers: Readonly<Record<string, string>>;
  resume: boolean;
  idleTimeoutMs: number;
}

/** What a page asks of the device process. Everything that goes in and comes back is JSON. */
export interface DeviceOperations extends NativeCalls {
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
  'updater.fetch'(): Promise<{ isNew: boolean }>;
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
      [Name in keyof NativeServiceEvents]: { event: Name; payload: NativeServiceEvents[Name] };
    }[keyof NativeServiceEvents];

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
}

declare global {
  var simulatedDevice: DeviceFacts | undefined;
}
