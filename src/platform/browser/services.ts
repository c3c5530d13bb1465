import type { NativeServices, NativeServiceTable } from '../nativeServices';
import type { DeviceChannel } from './DeviceChannel';
import { PageKeys } from './PageKeys';
import { pageScreenshot } from './pageScreenshot';
import type { DeviceFacts } from './protocol';
import { ANSWER_MS } from './wifi';

/** The native services of the simulated television: keys and screenshots are the page's, the rest the device process's. */
export function browserServices(channel: DeviceChannel, facts: DeviceFacts): NativeServices {
  const table: NativeServiceTable = {
    TVKeyEventModule: new PageKeys((event) => channel.events.emit('onTVKeyEvent', event)),
    PixelCopyScreenshot: pageScreenshot,
    AppHeartbeat: {
      beat: (at, isForeground) => channel.call('AppHeartbeat.beat', at, isForeground),
      ensureWatchdogScheduled: () => channel.call('AppHeartbeat.ensureWatchdogScheduled'),
      getMemoryInfo: () => channel.call('AppHeartbeat.getMemoryInfo'),
      getPendingBootBeacons: () => channel.call('AppHeartbeat.getPendingBootBeacons'),
      clearBootBeacons: () => channel.call('AppHeartbeat.clearBootBeacons'),
    },
    LocalUploadServer: {
      start: () => channel.call('LocalUploadServer.start'),
      stop: () => channel.call('LocalUploadServer.stop'),
      resolveAuth: (...answer) => channel.call('LocalUploadServer.resolveAuth', ...answer),
      setUploadAuthorized: (isAuthorized) =>
        channel.call('LocalUploadServer.setUploadAuthorized', isAuthorized),
      setPageHtml: (html) => channel.call('LocalUploadServer.setPageHtml', html),
      setMaxUploadBytes: (bytes) => channel.call('LocalUploadServer.setMaxUploadBytes', bytes),
    },
    NativeUpdateModule: {
      getInstallCapabilities: () => channel.call('NativeUpdateModule.getInstallCapabilities'),
      async installApk(path, isSilent) {
        // A television ends the process to replace its package.
        if (await channel.call('NativeUpdateModule.installApk', path, isSilent)) location.reload();
      },
      getLastInstallResult: () => channel.call('NativeUpdateModule.getLastInstallResult'),
      clearLastInstallResult: () => channel.call('NativeUpdateModule.clearLastInstallResult'),
      getInstalledSignatureSha256: () => channel.call('NativeUpdateModule.getInstalledSignatureSha256'),
    },
    RemoteAdbModule: {
      execShell: (command, timeoutMs) => channel.call('RemoteAdbModule.execShell', command, timeoutMs),
    },
    USBStorageModule: {
      getConnectedUSBs: () => channel.call('USBStorageModule.getConnectedUSBs'),
      listMediaFiles: (path) => channel.call('USBStorageModule.listMediaFiles', path),
      checkPath: (path) => channel.call('USBStorageModule.checkPath', path),
      checkStoragePermission: () => channel.call('USBStorageModule.checkStoragePermission'),
      requestStoragePermission: () =>
        channel.follow({ timeoutMs: ANSWER_MS }, 'USBStorageModule.requestStoragePermission'),
    },
  };
  const missing: readonly (keyof NativeServiceTable)[] = [
    ...(facts.hasKeyService ? [] : ['TVKeyEventModule' as const]),
    ...(facts.hasUploadServer ? [] : ['LocalUploadServer' as const]),
  ];
  return {
    find: (name) => (missing.includes(name) ? null : table[name]),
    on: (event, listener) => channel.events.on(event, listener),
  };
}
