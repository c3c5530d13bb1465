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
import type { Surroundings } from './native/Surroundings';
import type { TelevisionSystem } from './native/TelevisionSystem';
import type { UploadServer } from './native/UploadServer';
import type { UsbSticks } from './native/UsbSticks';
import { TelevisionFiles } from './TelevisionFiles';

interface CallContext {
  signal: AbortSignal;
  onProgress: (written: number, total: number | null) => void;
}

type Operation<Output> = (args: unknown, context: CallContext) => Promise<Output>;
export type Operations = { [Name in OperationName]: Operation<Result<Name>> };

const text = v.string();
const count = v.pipe(v.number(), v.integer(), v.minValue(0));
const DownloadOrder = v.object({
  url: v.pipe(text, v.url()),
  to: text,
  headers: v.record(text, text),
  resume: v.boolean(),
  md5: v.boolean(),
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
  television: TelevisionSystem;
  surroundings: Surroundings;
  uploads: UploadServer;
  resolveHost: (address: string) => string;
}

export function createOperations({
  device,
  system,
  facts,
  usb,
  logic,
  installer,
  television,
  surroundings,
  uploads,
  resolveHost,
}: Television): Operations {
  const storage = new EntryFolder(device, 'storage');
  const secrets = new EntryFolder(device, 'secrets');
  const files = new TelevisionFiles(device);
  const boots = new BootLog(system);
  boots.record(surroundings.apiLevel);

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
    'files.writeBase64': taking([text, text], ([path, base64]) => files.writeBase64(path, base64)),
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

    'intents.openApplication': taking([text], ([packageId]) => television.openApplication(packageId)),
    'intents.startActivity': taking([text], ([action]) => television.startActivity(action)),
    'intents.leaveScreen': taking([v.boolean()], ([isYes]) => surroundings.leaveScreen(isYes)),
    'permissions.hasFineLocation': taking([], () => surroundings.permission === 'granted'),
    'permissions.requestFineLocation': taking([], () => surroundings.requestPermission()),
    'wifi.isEnabled': taking([], () => surroundings.wifi.isEnabled()),
    'wifi.setEnabled': taking([v.boolean()], ([enabled]) => surroundings.wifi.setEnabled(enabled)),
    'wifi.rescan': taking([], () => surroundings.rescan()),
    'wifi.lastScan': taking([], () => surroundings.wifi.lastScan()),
    'wifi.connect': taking([text, text], ([ssid, password]) => surroundings.connect(ssid, password)),
    'wifi.disconnect': taking([], () => surroundings.disconnect()),
    'wifi.current': taking([], () => surroundings.wifi.current()),
    'keepAwake.acquire': taking([text], ([tag]) => television.light.acquire(tag)),
    'keepAwake.release': taking([text], ([tag]) => television.light.release(tag)),

    'AppHeartbeat.beat': taking([v.number(), v.boolean()], ([, isInForeground]) =>
      television.watchdog.beat(isInForeground),
    ),
    'AppHeartbeat.ensureWatchdogScheduled': taking([], () => undefined),
    'AppHeartbeat.getMemoryInfo': taking([], () => {
      const totalBytes = facts.hardware.totalMemory ?? 0;
      return { totalBytes, usedBytes: Math.round(totalBytes * 0.45), usedPercent: 45 };
    }),
    'AppHeartbeat.getPendingBootBeacons': taking([], () => boots.pending()),
    'AppHeartbeat.clearBootBeacons': taking([], () => boots.clear()),

    'LocalUploadServer.start': taking([], () => uploads.start()),
    'LocalUploadServer.stop': taking([], () => uploads.stop()),
    'LocalUploadServer.resolveAuth': taking(
      [text, v.boolean(), v.number(), v.nullable(text)],
      ([ticket, ok, attemptsLeft, reason]) => uploads.resolveAuth(ticket, { ok, attemptsLeft, reason }),
    ),
    'LocalUploadServer.setUploadAuthorized': taking([v.boolean()], ([isAuthorized]) =>
      uploads.setUploadAuthorized(isAuthorized),
    ),
    'LocalUploadServer.setPageHtml': taking([text], ([html]) => uploads.setPageHtml(html)),
    'LocalUploadServer.setMaxUploadBytes': taking([count], ([bytes]) => uploads.setMaxUploadBytes(bytes)),

    'NativeUpdateModule.getInstallCapabilities': taking([], () => installer.capabilities()),
    'NativeUpdateModule.installApk': taking([text, v.boolean()], ([path, isSilent]) => {
      if (!isSilent && installer.mood === 'hangs') television.show('question');
      return installer.install(path);
    }),
    'NativeUpdateModule.getLastInstallResult': taking([], () => installer.lastResult()),
    'NativeUpdateModule.clearLastInstallResult': taking([], () => installer.clearLastResult()),
    'NativeUpdateModule.getInstalledSignatureSha256': taking([], () => installer.signature),

    'RemoteAdbModule.execShell': taking([text, v.number()], ([command]) => answerShell(command, facts)),

    'USBStorageModule.getConnectedUSBs': taking([], () => usb.connected()),
    'USBStorageModule.listMediaFiles': taking([text], ([path]) => usb.mediaFiles(path)),
    'USBStorageModule.checkPath': taking([text], ([path]) => usb.check(path)),
    'USBStorageModule.checkStoragePermission': taking([], () => ({
      granted: usb.permission === 'granted',
      sdkVersion: surroundings.apiLevel,
      canRequest: usb.permission === 'asked',
    })),
    'USBStorageModule.requestStoragePermission': taking([], async () => {
      if (usb.permission === 'asked' && (await surroundings.ask())) usb.permission = 'granted';
      const granted = usb.permission === 'granted';
      return { granted, status: granted ? 'granted' : 'denied' };
    }),
  };
}
