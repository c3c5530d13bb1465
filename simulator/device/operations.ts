import { createHash } from 'node:crypto';

import * as v from 'valibot';

import type { DeviceFacts, OperationName, Result } from '../../src/platform/browser/protocol';
import type { DeviceFolder } from './DeviceFolder';
import { download } from './download';
import { EntryFolder } from './EntryFolder';
import type { LogicUpdates } from './LogicUpdates';
import { BootLog } from './native/BootLog';
import type { PackageInstaller } from './native/PackageInstaller';
import { answerShell } from './native/shellAnswers';
import type { UsbSticks } from './native/UsbSticks';
import { TelevisionFiles } from './TelevisionFiles';

export interface CallContext {
  signal: AbortSignal;
  onProgress: (written: number, total: number | null) => void;
}

type Operation<Output> = (args: unknown, context: CallContext) => Promise<Output>;
export type Operations = { [Name in OperationName]: Operation<Result<Name>> };

const ANDROID_API_LEVEL = 31;

const text = v.string();
const count = v.pipe(v.number(), v.integer(), v.minValue(0));
const DownloadOrder = v.object({
  url: v.pipe(text, v.url()),
  to: text,
  headers: v.record(text, text),
  resume: v.boolean(),
  idleTimeoutMs: count,
});

/** An operation that runs only with arguments of the right kinds. */
function taking<const Items extends v.TupleItems, Output>(
  items: Items,
  run: (
    args: v.InferOutput<v.StrictTupleSchema<Items, undefined>>,
    context: CallContext,
  ) => Output | Promise<Output>,
): Operation<Output> {
  const schema = v.strictTuple(items);
  return async (args, context) => run(v.parse(schema, args), context);
}

interface Television {
  device: DeviceFolder;
  system: EntryFolder;
  facts: DeviceFacts;
  usb: UsbSticks;
  logic: LogicUpdates;
  installer: PackageInstaller;
  resolveHost: (address: string) => string;
}

export function createOperations({
  device,
  system,
  facts,
  usb,
  logic,
  installer,
  resolveHost,
}: Television): Operations {
  const storage = new EntryFolder(device, 'storage');
  const secrets = new EntryFolder(device, 'secrets');
  const files = new TelevisionFiles(device);
  const boots = new BootLog(system);
  boots.record(ANDROID_API_LEVEL);

  return {
    'storage.get': taking([text], ([key]) => storage.get(key) || null),
    'storage.keys': taking([], () => storage.keys()),
    'storage.getMany': taking([v.array(text)], ([keys]) => storage.getMany(keys)),
    'storage.setMany': taking([v.array(v.strictTuple([text, text]))], ([entries]) =>
      storage.setMany(entries),
    ),
    'storage.removeMany': taking([v.array(text)], ([keys]) => storage.removeMany(keys)),

    'secureStorage.get': taking([text], ([key]) => secrets.get(key)),
    'secureStorage.set': taking([text, v.pipe(text, v.maxBytes(2048))], (entry) => secrets.setMany([entry])),
    'secureStorage.delete': taking([text], (keys) => secrets.removeMany(keys)),

    'files.info': taking([text, v.boolean()], ([path, withMd5]) => files.info(path, withMd5)),
    'files.readText': taking([text], ([path]) => files.readText(path)),
    'files.writeText': taking([text, text], ([path, content]) => files.writeText(path, content)),
    'files.readBase64': taking(
      [text, v.nullable(v.object({ position: count, length: count }))],
      ([path, range]) => files.readBase64(path, range),
    ),
    'files.makeDirectory': taking([text], ([path]) => files.makeDirectory(path)),
    'files.list': taking([text], ([path]) => files.list(path)),
    'files.move': taking([text, text], ([from, to]) => files.move(from, to)),
    'files.delete': taking([text], ([path]) => files.delete(path)),
    'files.sha256': taking([text], ([path]) => files.sha256(path)),
    'files.freeSpace': taking([], () => files.freeSpace()),
    'files.totalSpace': taking([], () => files.totalSpace()),
    'files.download': taking([DownloadOrder], ([{ url, to, resume, ...order }], context) =>
      download({
        ...order,
        ...context,
        url: resolveHost(url),
        target: device.resolve(to),
        temporary: resume ? null : device.temporary(),
      }),
    ),
    md5: taking([text], ([content]) => createHash('md5').update(content).digest('hex')),

    'updater.check': taking([], () => logic.check()),
    'updater.fetch': taking([], () => logic.fetch()),

    'AppHeartbeat.beat': taking([v.number(), v.boolean()], () => undefined),
    'AppHeartbeat.ensureWatchdogScheduled': taking([], () => undefined),
    'AppHeartbeat.getMemoryInfo': taking([], () => {
      const totalBytes = facts.hardware.totalMemory ?? 0;
      return { totalBytes, usedBytes: totalBytes * 0.45, usedPercent: 45 };
    }),
    'AppHeartbeat.getPendingBootBeacons': taking([], () => boots.pending()),
    'AppHeartbeat.clearBootBeacons': taking([], () => boots.clear()),

    'LocalUploadServer.start': taking([], () => {
      throw new Error('NO_NETWORK: the simulated television has no address that a phone could reach');
    }),
    'LocalUploadServer.stop': taking([], () => undefined),
    'LocalUploadServer.resolveAuth': taking(
      [text, v.boolean(), v.number(), v.nullable(text)],
      () => undefined,
    ),
    'LocalUploadServer.setUploadAuthorized': taking([v.boolean()], () => undefined),
    'LocalUploadServer.setPageHtml': taking([text], () => undefined),
    'LocalUploadServer.setMaxUploadBytes': taking([v.number()], () => undefined),

    'NativeUpdateModule.getInstallCapabilities': taking([], () => installer.capabilities()),
    'NativeUpdateModule.installApk': taking([text, v.boolean()], ([path]) => installer.install(path)),
    'NativeUpdateModule.getLastInstallResult': taking([], () => installer.lastResult()),
    'NativeUpdateModule.clearLastInstallResult': taking([], () => installer.clearLastResult()),
    'NativeUpdateModule.getInstalledSignatureSha256': taking([], () => installer.signature),

    'RemoteAdbModule.execShell': taking([text, v.number()], ([command]) => answerShell(command, facts)),

    'USBStorageModule.getConnectedUSBs': taking([], () => usb.connected()),
    'USBStorageModule.listMediaFiles': taking([text], ([path]) => usb.mediaFiles(path)),
    'USBStorageModule.checkPath': taking([text], ([path]) => usb.check(path)),
    'USBStorageModule.checkStoragePermission': taking([], () => ({
      granted: true,
      sdkVersion: ANDROID_API_LEVEL,
      canRequest: true,
    })),
    'USBStorageModule.requestStoragePermission': taking([], () => ({ granted: true, status: 'granted' })),
  };
}
