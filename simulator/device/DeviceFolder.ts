import { randomUUID } from 'node:crypto';
import {
  existsSync,
  lstatSync,
  mkdirSync,
  realpathSync,
  renameSync,
  rmSync,
  watch,
  writeFileSync,
} from 'node:fs';
import path from 'node:path';

/** What the player's code may reach by path. Its entries and secrets lie beside these. */
const OPEN_FOLDERS = ['documents', 'cache', 'usb'];

/** The folder of the developer's machine that is the television's whole disk. */
export class DeviceFolder {
  private readonly root: string;
  /** The folders without which the television can't work. */
  private readonly needed: string[] = [];

  constructor(folder: string) {
    mkdirSync(folder, { recursive: true });
    this.root = realpathSync(folder);
    // What a killed simulator left half-written.
    rmSync(this.own('temporary'), { recursive: true, force: true });
    for (const name of [...OPEN_FOLDERS, 'temporary']) this.make(name);
  }

  /** A place that only the device process itself uses. */
  own(name: string): string {
    return path.join(this.root, name);
  }

  /** A folder that stays for as long as the television. */
  make(name: string): string {
    const folder = this.own(name);
    mkdirSync(folder, { recursive: true });
    this.needed.push(folder);
    return folder;
  }

  /** Calls back when somebody deletes the disk, or so much of it that only a new start helps. */
  onLoss(listener: () => void): () => void {
    const watcher = watch(this.root, () => {
      if (!this.needed.every((folder) => existsSync(folder))) listener();
    }).unref();
    return () => watcher.close();
  }

  /**
   * The file behind a `file://` URI or an absolute path of the television. Throws for everything that would lie
   * outside, be it by "..", encoded or not, or through a symbolic link.
   */
  resolve(address: string): string {
    const devicePath = address.startsWith('/') ? address : pathOfUri(address);
    const file = path.resolve(this.root, `.${devicePath}`);
    const [top = ''] = path.relative(this.root, file).split(path.sep);
    if (!OPEN_FOLDERS.includes(top) || !this.isInside(file)) {
      throw new Error(`Outside the television's disk: '${address}'`);
    }
    return file;
  }

  temporary(): string {
    return path.join(this.own('temporary'), randomUUID());
  }

  /** The file holds its old content or the new one, even when the simulator is killed meanwhile. */
  replaceFiles(contents: ReadonlyMap<string, string>): void {
    const written = [...contents].map(([file, text]) => ({ file, text, temporary: this.temporary() }));
    try {
      for (const { text, temporary } of written) writeFileSync(temporary, text);
      for (const { file, temporary } of written) renameSync(temporary, file);
    } catch (error) {
      // Or they would keep a full disk full.
      for (const { temporary } of written) rmSync(temporary, { force: true });
      throw error;
    }
  }

  private isInside(file: string): boolean {
    let existing = file;
    while (!isThere(existing)) existing = path.dirname(existing);
    // Throws for a link that leads nowhere, which writing would follow.
    const real = realpathSync(existing);
    return real === this.root || real.startsWith(this.root + path.sep);
  }
}

function pathOfUri(uri: string): string {
  const url = new URL(uri);
  if (url.protocol !== 'file:' || url.host !== '') throw new Error(`Not a file of the television: '${uri}'`);
  return decodeURIComponent(url.pathname);
}

const isThere = (file: string) => lstatSync(file, { throwIfNoEntry: false }) !== undefined;
