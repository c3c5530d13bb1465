import { createHash } from 'node:crypto';
import {
  closeSync,
  createReadStream,
  mkdirSync,
  openSync,
  readFileSync,
  readSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
  statfsSync,
  writeFileSync,
} from 'node:fs';
import { pipeline } from 'node:stream/promises';

import type { FileInfo } from '../../src/platform/files';
import type { DeviceFolder } from './DeviceFolder';

/** The television's files. What is quick happens before the call returns, in the order of the calls. */
export class TelevisionFiles {
  constructor(private readonly device: DeviceFolder) {}

  async info(address: string, withMd5: boolean): Promise<FileInfo> {
    const file = this.device.resolve(address);
    const stats = statSync(file, { throwIfNoEntry: false });
    if (!stats) return { exists: false };
    const isDirectory = stats.isDirectory();
    return {
      exists: true,
      isDirectory,
      size: isDirectory ? 0 : stats.size,
      modificationTime: stats.mtimeMs / 1000,
      ...(withMd5 && !isDirectory && { md5: await digest('md5', file) }),
    };
  }

  readText(address: string): string {
    return readFileSync(this.device.resolve(address), 'utf8');
  }

  readBase64(address: string, range: { position: number; length: number } | null): string {
    const file = this.device.resolve(address);
    if (!range) return readFileSync(file, 'base64');
    const descriptor = openSync(file, 'r');
    try {
      const bytes = Buffer.alloc(Math.max(0, Math.min(range.length, statSync(file).size - range.position)));
      const count = readSync(descriptor, bytes, 0, bytes.length, range.position);
      return bytes.toString('base64', 0, count);
    } finally {
      closeSync(descriptor);
    }
  }

  writeText(address: string, text: string): void {
    writeFileSync(this.device.resolve(address), text);
  }

  writeBase64(address: string, base64: string): void {
    writeFileSync(this.device.resolve(address), base64, 'base64');
  }

  makeDirectory(address: string): void {
    mkdirSync(this.device.resolve(address), { recursive: true });
  }

  list(address: string): string[] {
    return readdirSync(this.device.resolve(address));
  }

  move(from: string, to: string): void {
    renameSync(this.device.resolve(from), this.device.resolve(to));
  }

  delete(address: string): void {
    rmSync(this.device.resolve(address), { recursive: true, force: true });
  }

  sha256(address: string): Promise<string> {
    return digest('sha256', this.device.resolve(address));
  }

  freeSpace(): number {
    const { bavail, bsize } = statfsSync(this.device.own('documents'));
    return bavail * bsize;
  }

  totalSpace(): number {
    const { blocks, bsize } = statfsSync(this.device.own('documents'));
    return blocks * bsize;
  }
}

export async function digest(algorithm: 'md5' | 'sha256', file: string): Promise<string> {
  const hash = createHash(algorithm);
  await pipeline(createReadStream(file), hash);
  return hash.digest('hex');
}
