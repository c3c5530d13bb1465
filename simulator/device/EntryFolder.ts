import { readFileSync, readdirSync, rmSync } from 'node:fs';
import path from 'node:path';

import type { DeviceFolder } from './DeviceFolder';

/**
 * Texts under keys, each in a file named after its key. Everything happens before a call returns, so that writes land
 * in the order of the calls.
 */
export class EntryFolder {
  private readonly folder: string;

  constructor(
    private readonly device: DeviceFolder,
    name: string,
  ) {
    this.folder = device.make(name);
  }

  keys(): string[] {
    return readdirSync(this.folder).map(decodeURIComponent);
  }

  get(key: string): string | null {
    try {
      return readFileSync(this.fileOf(key), 'utf8');
    } catch (error) {
      if (error instanceof Error && 'code' in error && error.code === 'ENOENT') return null;
      throw error;
    }
  }

  getMany(keys: readonly string[]): [string, string][] {
    return keys.flatMap((key) => {
      const value = this.get(key);
      return value === null ? [] : [[key, value]];
    });
  }

  setMany(entries: readonly (readonly [key: string, value: string])[]): void {
    this.device.replaceFiles(new Map(entries.map(([key, value]) => [this.fileOf(key), value])));
  }

  removeMany(keys: readonly string[]): void {
    for (const key of keys) rmSync(this.fileOf(key), { force: true });
  }

  private fileOf(key: string): string {
    // Keeps the names readable, and those of hidden files, "." and ".." out.
    const name = encodeURIComponent(key).replaceAll('%40', '@').replaceAll('*', '%2A').replace(/^\./, '%2E');
    if (name === '') throw new Error('A key has at least one character');
    return path.join(this.folder, name);
  }
}
