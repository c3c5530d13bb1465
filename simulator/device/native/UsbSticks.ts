import { accessSync, constants, existsSync, readdirSync, renameSync, statSync, watch } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';

import { Listeners } from '../../../src/lib/Listeners';
import type { UsbDevice, UsbMediaFile } from '../../../src/platform/nativeServices';
import type { DeviceFolder } from '../DeviceFolder';
import { fillSampleStick, SAMPLE_STICKS } from './sampleSticks';

/** Fewer than the player could show. */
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

export const STICK_TROUBLES = ['none', 'late', 'hangs', 'unreadable'] as const;
export type StickTrouble = (typeof STICK_TROUBLES)[number];

export const STORAGE_PERMISSIONS = ['granted', 'asked', 'refused for good'] as const;
export type StoragePermission = (typeof STORAGE_PERMISSIONS)[number];

const LATE_MS = 8000;
const TOUCH_MS = 1500;
const TOUCHES = 4;
/** Between a stick's name and the number of its mount path, when that isn't the usual one. */
const MOUNT = '@';

type UsbEvent = 'USB_MOUNTED' | 'USB_UNMOUNTED';

/** Every folder in `usb/` is a stick in the television: making one plugs it in, removing one pulls it. */
export class UsbSticks {
  trouble: StickTrouble = 'none';
  permission: StoragePermission = 'granted';
  private readonly listeners = new Listeners<[event: UsbEvent, payload: { path: string }]>();
  private readonly watcher;
  private readonly closing = new AbortController();
  /** Where a stick lies that somebody has pulled. */
  private readonly drawer: string;
  private known: string[];

  constructor(private readonly device: DeviceFolder) {
    this.drawer = device.make('usb-pulled');
    this.known = this.paths();
    this.watcher = watch(device.own('usb'), () => this.tellChanges()).unref();
  }

  subscribe(listener: (event: UsbEvent, payload: { path: string }) => void): () => void {
    return this.listeners.add(listener);
  }

  connected(): UsbDevice[] {
    return this.paths().map((each) => ({ path: each, label: nameOf(each) }));
  }

  async mediaFiles(stick: string): Promise<UsbMediaFile[]> {
    await this.struggle();
    if (this.trouble === 'unreadable') throw new Error('EIO: i/o error, scandir');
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

  async check(address: string): Promise<{ exists: boolean; isDirectory: boolean; isReadable: boolean }> {
    await this.struggle();
    const file = this.device.resolve(address);
    const stats = statSync(file, { throwIfNoEntry: false });
    return {
      exists: stats !== undefined,
      isDirectory: stats?.isDirectory() ?? false,
      isReadable: this.trouble !== 'unreadable' && isReadable(file),
    };
  }

  /** What can be plugged in: the samples, and every stick that was pulled. */
  get waiting(): string[] {
    const inside = this.connected().map(({ label }) => label);
    const names = new Set([...SAMPLE_STICKS, ...readdirSync(this.drawer)]);
    return [...names].filter((name) => !inside.includes(name));
  }

  /** On another path than the usual one, if need be. False when there is no such stick. */
  plug(name: string, isElsewhere = false): boolean {
    if (!this.waiting.includes(name)) return false;
    const folder = path.join(this.drawer, name);
    if (!existsSync(folder)) fillSampleStick(name, folder);
    renameSync(folder, path.join(this.device.own('usb'), isElsewhere ? `${name}${MOUNT}2` : name));
    return true;
  }

  pull(name: string): boolean {
    const stick = this.connected().find(({ label }) => label === name);
    if (!stick) return false;
    renameSync(this.device.resolve(stick.path), path.join(this.drawer, name));
    return true;
  }

  /** Its contact is loose: it goes and comes back a few times. */
  async shake(name: string): Promise<void> {
    for (let touch = 0; touch < TOUCHES && this.pull(name); touch += 1) {
      await this.pause(TOUCH_MS);
      this.plug(name);
      await this.pause(TOUCH_MS);
    }
  }

  close(): void {
    this.closing.abort();
    this.watcher.close();
  }

  private async struggle(): Promise<void> {
    if (this.trouble === 'late') await this.pause(LATE_MS);
    if (this.trouble === 'hangs') await new Promise(() => undefined);
  }

  private pause(ms: number): Promise<void> {
    return wait(ms, undefined, { signal: this.closing.signal });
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

const nameOf = (mountPath: string) => path.basename(mountPath).split(MOUNT)[0] ?? '';

function isReadable(file: string): boolean {
  try {
    accessSync(file, constants.R_OK);
    return true;
  } catch {
    return false;
  }
}
