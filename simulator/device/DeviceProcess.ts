import type { DeviceFacts, DeviceMessage } from '../../src/platform/browser/protocol';
import { DeviceConnection } from './DeviceConnection';
import { DeviceFolder } from './DeviceFolder';
import { EntryFolder } from './EntryFolder';
import { readFacts } from './facts';
import { LogicUpdates } from './LogicUpdates';
import { PackageInstaller } from './native/PackageInstaller';
import { Surroundings } from './native/Surroundings';
import { TelevisionSystem } from './native/TelevisionSystem';
import { UploadServer } from './native/UploadServer';
import { UsbSticks } from './native/UsbSticks';
import { createOperations, type Operations } from './operations';

interface DeviceProcessOptions {
  /** The television's whole disk. */
  folder: string;
  /** Where a download really goes: the service's public addresses are played on this machine. */
  resolveHost?: (address: string) => string;
  /** The address on which phones find the television: this machine's own unless told otherwise. */
  phoneHost?: string;
  /** Somebody has deleted the disk, or too much of it to go on. */
  onDiskLost?: () => void;
}

/** The part of the simulated television that a browser can't play itself. */
export class DeviceProcess {
  readonly folder: DeviceFolder;
  readonly logic: LogicUpdates;
  readonly installer: PackageInstaller;
  readonly television = new TelevisionSystem();
  readonly surroundings: Surroundings;
  readonly uploads: UploadServer;
  private readonly built: DeviceFacts;
  readonly usb: UsbSticks;
  private readonly operations: Operations;
  private readonly stopWatching: () => void;

  constructor({
    folder,
    resolveHost = (address) => address,
    phoneHost,
    onDiskLost = () => undefined,
  }: DeviceProcessOptions) {
    this.folder = new DeviceFolder(folder);
    const system = new EntryFolder(this.folder, 'system');
    this.built = readFacts(system);
    this.logic = new LogicUpdates(system, this.built.build.logicVersion ?? '1.0.0');
    this.installer = new PackageInstaller(this.folder, system);
    this.usb = new UsbSticks(this.folder);
    this.surroundings = new Surroundings(system, this.television);
    this.uploads = new UploadServer(this.folder, phoneHost);
    this.operations = createOperations({
      device: this.folder,
      system,
      facts: this.built,
      logic: this.logic,
      installer: this.installer,
      usb: this.usb,
      television: this.television,
      surroundings: this.surroundings,
      uploads: this.uploads,
      resolveHost,
    });
    this.stopWatching = this.folder.onLoss(onDiskLost);
  }

  get facts(): DeviceFacts {
    const { build, hardware, ...facts } = this.built;
    const { androidVersion, apiLevel, hasWifiControl, hasKeyService, wifi } = this.surroundings;
    const update = this.logic.running;
    const installed = this.installer.installed;
    return {
      ...facts,
      hardware: { ...hardware, osVersion: androidVersion },
      androidApiLevel: apiLevel,
      hasWifiControl,
      hasKeyService,
      hasUploadServer: this.uploads.trouble !== 'no server',
      isWifiJoined: wifi.joined !== null,
      scene: this.television.scene,
      dateAheadMs: this.television.dateAheadMs,
      update,
      build: {
        ...build,
        ...(update?.version && { logicVersion: update.version }),
        ...(installed && { nativeVersion: installed.version, nativeBuild: String(installed.versionCode) }),
      },
    };
  }

  /** Takes a page's messages and sends it answers and events until it is closed. */
  connect(send: (message: DeviceMessage) => void): {
    handle(message: unknown): Promise<void>;
    close(): void;
  } {
    const connection = new DeviceConnection(this.operations, send);
    const leave = [
      this.usb.subscribe((event, payload) => send({ event, payload })),
      this.uploads.subscribe(send),
      this.television.subscribe(send),
    ];
    return {
      handle: (message) => connection.handle(message),
      close: () => {
        leave.forEach((each) => each());
        connection.close();
      },
    };
  }

  close(): void {
    this.stopWatching();
    this.usb.close();
    void this.uploads.stop();
    this.television.close();
  }
}
