import { accessSync, constants, existsSync, readdirSync, statSync, watch } from 'node:fs';
import path from 'node:path';

import { Listeners } from '../../../src/lib/Listeners';
import type { UsbDevice, UsbMediaFile } from '../../../src/platform/nativeServices';
import type { DeviceFolder } from '../DeviceFolder';

const MEDIA_TYPES: Readonly<Record<string, string>> = {
  jpg: 'image',
  jpeg: 'image',
  png: 'image',
  gif: 'image',
  webp: 'image',
  mp4: 'video',
  m4v: 'video',
  mkv: 'video',
  webm: 'video',
};

type UsbEvent = 'USB_MOUNTED' | 'USB_UNMOUNTED';

/** Every folder in `usb/` is a stick in the television: making one plugs it in, removing one pulls it. */
export class UsbSticks {
  private readonly listeners = new Listeners<[event: UsbEvent, payload: { path: string }]>();
  private readonly watcher;
  private known: string[];

  constructor(private readonly device: DeviceFolder) {
    this.known = this.paths();
    this.watcher = watch(device.own('usb'), () => this.tellChanges()).unref();
  }

  subscribe(listener: (event: UsbEvent, payload: { path: string }) => void): () => void {
    return this.listeners.add(listener);
  }

  connected(): UsbDevice[] {
    return this.paths().map((each) => ({ path: each, label: path.basename(each) }));
  }

  mediaFiles(stick: string): UsbMediaFile[] {
    const folder = this.device.resolve(stick);
    return readdirSync(folder, { recursive: true, encoding: 'utf8' }).flatMap((name) => {
      const extension = path.extname(name).slice(1).toLowerCase();
      const type = MEDIA_TYPES[extension];
      const stats = statSync(path.join(folder, name), { throwIfNoEntry: false });
      if (!type || !stats?.isFile()) return [];
      return {
        path: path.posix.join(stick, ...name.split(path.sep)),
        filename: path.basename(name),
        type,
        size: stats.size,
        lastModified: Math.round(stats.mtimeMs),
        extension,
      };
    });
  }

  check(address: string): { exists: boolean; isDirectory: boolean; isReadable: boolean } {
    const file = this.device.resolve(address);
    const stats = statSync(file, { throwIfNoEntry: false });
    return {
      exists: stats !== undefined,
      isDirectory: stats?.isDirectory() ?? false,
      isReadable: isReadable(file),
    };
  }

  close(): void {
    this.watcher.close();
  }

  private paths(): string[] {
    const folder = this.device.own('usb');
    // A developer may remove all of it.
    if (!existsSync(folder)) return [];
    return readdirSync(folder, { withFileTypes: true })
      .filter((entry) => entry.isDirectory())
      .map((entry) => `/usb/${entry.name}`);
  }

  private tellChanges(): void {
    const before = this.known;
    this.known = this.paths();
    for (const each of this.known.filter((now) => !before.includes(now))) {
      this.listeners.tell('USB_MOUNTED', { path: each });
    }
    for (const each of before.filter((then) => !this.known.includes(then))) {
      this.listeners.tell('USB_UNMOUNTED', { path: each });
    }
  }
}

function isReadable(file: string): boolean {
  try {
    accessSync(file, constants.R_OK);
    return true;
  } catch {
    return false;
  }
}
