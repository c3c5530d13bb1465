export interface StoredFile {
  bytes: Uint8Array;
  /** In seconds. */
  modifiedAt: number;
}

export const USUAL_CAPACITY = 8 * 1024 ** 3;

/** A file system in a Map. Its errors read like those of a television. */
export class MemoryDisk {
  /** In bytes. */
  capacity = USUAL_CAPACITY;

  /** Device paths without a closing "/"; a directory has no file. */
  private readonly tree: Map<string, StoredFile | null>;

  constructor(original?: MemoryDisk) {
    this.tree = new Map(original?.tree);
    if (original) this.capacity = original.capacity;
  }

  get usedSpace(): number {
    return [...this.tree.values()].reduce((sum, file) => sum + (file?.bytes.length ?? 0), 0);
  }

  get freeSpace(): number {
    return Math.max(0, this.capacity - this.usedSpace);
  }

  /** Undefined for nothing, null for a directory. */
  find(path: string): StoredFile | null | undefined {
    return this.tree.get(toDevicePath(path));
  }

  read(path: string): Uint8Array {
    const stored = this.find(path);
    if (!stored) throw missing(path);
    return stored.bytes;
  }

  /** Writes into the file itself: a full disk costs the old content, and keeps only the beginning of the new one. */
  store(path: string, bytes: Uint8Array): void {
    this.requireParent(path);
    const replaced = this.find(path);
    if (replaced === null) throw new Error(`EISDIR: illegal operation on a directory, open '${path}'`);
    const room = this.freeSpace + (replaced?.bytes.length ?? 0);
    this.tree.set(toDevicePath(path), { bytes: bytes.subarray(0, room), modifiedAt: Date.now() / 1000 });
    if (bytes.length > room) throw full();
  }

  /** Writes elsewhere first, so that the old file and the new one must fit side by side. */
  replace(path: string, bytes: Uint8Array): void {
    if (bytes.length > this.freeSpace) throw full();
    this.store(path, bytes);
  }

  makeDirectory(path: string): void {
    const names = toDevicePath(path).split('/');
    names.forEach((_, index) => {
      const directory = names.slice(0, index + 1).join('/');
      if (this.tree.get(directory)) throw new Error(`EEXIST: file already exists, mkdir '${directory}'`);
      this.tree.set(directory, null);
    });
  }

  list(path: string): string[] {
    if (this.find(path) !== null) throw missing(path);
    const start = `${toDevicePath(path)}/`;
    return [...this.tree.keys()]
      .filter((each) => each.startsWith(start) && !each.slice(start.length).includes('/'))
      .map((each) => each.slice(start.length));
  }

  move(from: string, to: string): void {
    const [source, target] = [toDevicePath(from), toDevicePath(to)];
    if (!this.tree.has(source)) throw missing(from);
    this.requireParent(to);
    if (source === target) return;
    const [stored, replaced] = [this.tree.get(source), this.tree.get(target)];
    const fits = replaced === undefined || (replaced === null) === (stored === null);
    if (!fits || this.within(target).length > 1 || target.startsWith(`${source}/`)) {
      throw new Error(`EINVAL: cannot take the place of '${to}', rename '${from}'`);
    }
    const moved = this.within(source).map((path) => [path, this.tree.get(path) ?? null] as const);
    this.delete(to);
    this.delete(from);
    for (const [path, stored] of moved) this.tree.set(target + path.slice(source.length), stored);
  }

  delete(path: string): void {
    for (const each of this.within(toDevicePath(path))) this.tree.delete(each);
  }

  requireParent(path: string): void {
    if (this.tree.get(parentOf(toDevicePath(path))) !== null) throw missing(path);
  }

  clear(): void {
    this.tree.clear();
    this.capacity = USUAL_CAPACITY;
  }

  /** The path itself and everything below it. */
  private within(path: string): string[] {
    return [...this.tree.keys()].filter((each) => each === path || each.startsWith(`${path}/`));
  }
}

function toDevicePath(uri: string): string {
  if (!uri.startsWith('file:///')) throw new Error(`Not a path of this device: '${uri}'`);
  return decodeURIComponent(new URL(uri).pathname).replace(/\/+$/, '');
}

const parentOf = (devicePath: string) => devicePath.replace(/\/[^/]*$/, '');
const full = () => new Error('ENOSPC: no space left on device, write');
const missing = (path: string) => new Error(`ENOENT: no such file or directory, open '${path}'`);
