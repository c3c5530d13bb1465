import { createHash } from 'node:crypto';

import { sleep } from '../../lib/sleep';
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
import { MemoryClient } from './MemoryClient';
import type { MemoryServer, Transmission } from './MemoryServer';
import type { Power } from './Power';
import type { Thread } from './Thread';

const DOCUMENTS = 'file:///data/documents/';
const CACHE = 'file:///data/cache/';

/** A television doesn't wait longer for one. */
const LONGEST_DIGEST_MS = 120_000;

type FileCall = Exclude<keyof Files, 'documentDirectory' | 'cacheDirectory'>;

export class MemoryFiles extends Breakable<FileCall> implements Files {
  documentDirectory: string | null = DOCUMENTS;
  cacheDirectory: string | null = CACHE;
  private readonly client: MemoryClient;

  constructor(
    power: Power,
    protected override readonly thread: Thread,
    server: MemoryServer,
    readonly disk = new MemoryDisk(),
  ) {
    super(power, thread);
    this.client = new MemoryClient(server, { connectMs: 5_000, silenceMs: 60_000 });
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
    const look = (): FileInfo => {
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
    };
    return this.read('info', path, look, md5 ? this.digesting(path) : undefined);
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
    return this.write('writeText', path, () => this.disk.store(path, bytes), {
      half: () => this.disk.store(path, bytes.subarray(0, bytes.length / 2)),
    });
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
    const digest = () => createHash('sha256').update(this.disk.read(path)).digest('hex');
    return this.read('sha256', path, digest, this.digesting(path));
  }

  freeSpace(): Promise<number> {
    return this.read('freeSpace', '', () => this.disk.freeSpace);
  }

  totalSpace(): Promise<number> {
    return this.read('totalSpace', '', () => this.disk.capacity);
  }

  async download(request: DownloadRequest): Promise<DownloadResult> {
    const { to, resume = false, md5 = false, onProgress } = request;
    // It only begins there.
    await this.thread.run(() => undefined);
    await this.read('download', to, () => this.disk.requireParent(to), { thread: null });
    const held = (resume && this.disk.find(to)?.bytes) || new Uint8Array();
    const answer = await this.transmit(request, held.length);

    if (answer.status >= 200 && answer.status < 300) {
      const kept = answer.status === 206 ? held : new Uint8Array();
      const received = Buffer.concat([kept, answer.bytes]);
      if (resume) {
        await this.write('download', to, () => this.disk.store(to, received), { thread: null });
      } else if (!answer.isBroken) await this.write('download', to, () => this.disk.replace(to, received));
      onProgress?.(received.length, kept.length + Number(answer.headers['content-length']));
    }
    if (answer.isBroken) throw new Error('Network request failed');
    const { status, headers } = answer;
    if (!md5 || resume) return { status, headers };
    const { ms } = this.digesting(to);
    // Without keeping anybody waiting.
    if (ms > 0) await sleep(ms);
    return { status, headers, md5: createHash('md5').update(answer.bytes).digest('hex') };
  }

  private async transmit(
    { url, headers = {}, signal, idleTimeoutMs = DOWNLOAD_IDLE_TIMEOUT_MS }: DownloadRequest,
    from: number,
  ): Promise<Transmission> {
    const silence = new AbortController();
    const timer = setTimeout(() => silence.abort(), idleTimeoutMs);
    const range = from > 0 ? { Range: `bytes=${from}-` } : {};
    try {
      return await this.client.transmit(url, {
        headers: { ...headers, ...range },
        signal: signal ? AbortSignal.any([signal, silence.signal]) : silence.signal,
      });
    } catch (error) {
      throw silence.signal.aborted ? idleTimeoutError(idleTimeoutMs) : error;
    } finally {
      clearTimeout(timer);
    }
  }

  private digesting(path: string) {
    const size = this.disk.find(path)?.bytes.length ?? 0;
    return { ms: size / this.thread.bytesPerMs, limitMs: LONGEST_DIGEST_MS };
  }

  private makeOwnDirectories(): void {
    for (const directory of [DOCUMENTS, CACHE]) this.disk.makeDirectory(directory);
  }
}
