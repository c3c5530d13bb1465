import { createHash } from 'node:crypto';

import {
  DOWNLOAD_IDLE_TIMEOUT_MS,
  idleTimeoutError,
  type DownloadRequest,
  type DownloadResult,
  type FileInfo,
  type Files,
} from '../files';
import { Breakable } from './Breakable';
import { MemoryDisk, USUAL_CAPACITY } from './MemoryDisk';
import type { MemoryServer, Transmission } from './MemoryServer';
import type { Power } from './Power';

const DOCUMENTS = 'file:///data/documents/';
const CACHE = 'file:///data/cache/';

type FileCall = Exclude<keyof Files, 'documentDirectory' | 'cacheDirectory'>;

export class MemoryFiles extends Breakable<FileCall> implements Files {
  documentDirectory: string | null = DOCUMENTS;
  cacheDirectory: string | null = CACHE;

  constructor(
    power: Power,
    private readonly server: MemoryServer,
    readonly disk = new MemoryDisk(),
  ) {
    super(power);
    this.makeOwnDirectories();
  }

  /** Puts a file there, with the directories above it, behind the player's back. */
  put(path: string, content: string | Uint8Array): void {
    this.disk.makeDirectory(path.slice(0, path.lastIndexOf('/')));
    this.disk.store(path, Buffer.from(content));
  }

  /** From now on nothing more fits on the disk. */
  fillDisk(): void {
    this.disk.capacity = this.disk.usedSpace;
  }

  /** Somebody has made room as well. */
  override heal(): void {
    super.heal();
    this.disk.capacity = USUAL_CAPACITY;
  }

  empty(): void {
    this.disk.clear();
    this.makeOwnDirectories();
    this.heal();
  }

  info(path: string, { md5 = false } = {}): Promise<FileInfo> {
    return this.read('info', path, () => {
      const stored = this.disk.find(path);
      if (stored === undefined) return { exists: false };
      if (stored === null) return { exists: true, isDirectory: true, size: 0, modificationTime: 0 };
      return {
        exists: true,
        isDirectory: false,
        size: stored.bytes.length,
        modificationTime: stored.modifiedAt,
        ...(md5 && { md5: createHash('md5').update(stored.bytes).digest('hex') }),
      };
    });
  }

  readText(path: string): Promise<string> {
    return this.read('readText', path, () => Buffer.from(this.disk.read(path)).toString());
  }

  readBase64(path: string, range?: { position: number; length: number }): Promise<string> {
    return this.read('readBase64', path, () => {
      const bytes = this.disk.read(path);
      const part = range ? bytes.subarray(range.position, range.position + range.length) : bytes;
      return Buffer.from(part).toString('base64');
    });
  }

  writeText(path: string, text: string): Promise<void> {
    const bytes = Buffer.from(text);
    return this.write(
      'writeText',
      path,
      () => this.disk.store(path, bytes),
      () => this.disk.store(path, bytes.subarray(0, bytes.length / 2)),
    );
  }

  makeDirectory(path: string): Promise<void> {
    return this.write('makeDirectory', path, () => this.disk.makeDirectory(path));
  }

  list(path: string): Promise<string[]> {
    return this.read('list', path, () => this.disk.list(path));
  }

  move(from: string, to: string): Promise<void> {
    return this.write('move', from, () => this.disk.move(from, to));
  }

  delete(path: string): Promise<void> {
    return this.write('delete', path, () => this.disk.delete(path));
  }

  sha256(path: string): Promise<string | null> {
    return this.read('sha256', path, () => createHash('sha256').update(this.disk.read(path)).digest('hex'));
  }

  freeSpace(): Promise<number> {
    return this.read('freeSpace', '', () => this.disk.freeSpace);
  }

  totalSpace(): Promise<number> {
    return this.read('totalSpace', '', () => this.disk.capacity);
  }

  async download(request: DownloadRequest): Promise<DownloadResult> {
    const { to, resume = false, onProgress } = request;
    await this.read('download', to, () => this.disk.requireParent(to));
    const held = (resume && this.disk.find(to)?.bytes) || new Uint8Array();
    const answer = await this.transmit(request, held.length);

    if (answer.status >= 200 && answer.status < 300) {
      const kept = answer.status === 206 ? held : new Uint8Array();
      const received = Buffer.concat([kept, answer.bytes]);
      if (resume) await this.write('download', to, () => this.disk.store(to, received));
      else if (!answer.isBroken) await this.write('download', to, () => this.disk.replace(to, received));
      onProgress?.(received.length, kept.length + Number(answer.headers['content-length']));
    }
    if (answer.isBroken) throw new Error('Network request failed');
    return { status: answer.status, headers: answer.headers };
  }

  private async transmit(
    { url, headers = {}, signal, idleTimeoutMs = DOWNLOAD_IDLE_TIMEOUT_MS }: DownloadRequest,
    from: number,
  ): Promise<Transmission> {
    const silence = new AbortController();
    const timer = setTimeout(() => silence.abort(), idleTimeoutMs);
    const range = from > 0 ? { Range: `bytes=${from}-` } : {};
    try {
      return await this.server.transmit(url, {
        headers: { ...headers, ...range },
        signal: signal ? AbortSignal.any([signal, silence.signal]) : silence.signal,
      });
    } catch (error) {
      throw silence.signal.aborted ? idleTimeoutError(idleTimeoutMs) : error;
    } finally {
      clearTimeout(timer);
    }
  }

  private makeOwnDirectories(): void {
    for (const directory of [DOCUMENTS, CACHE]) this.disk.makeDirectory(directory);
  }
}
