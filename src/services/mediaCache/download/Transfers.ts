import { guarded } from '../../../lib/guarded';
import type { Files } from '../../../platform';
import { getLogger } from '../../logging/getLogger';
import { extractUrlPath } from '../../media/urls';
import { DamagedFileError, requireSize, type ReceivedFile } from './checkFile';

const log = getLogger('media-cache');

export interface TransferRequest {
  url: string;
  /** The file that the object replaces once it is whole. */
  target: string;
  /** Which version of the URL's object: the rest of one doesn't fit a part of another. */
  version: string;
  headers?: Readonly<Record<string, string>>;
  signal: AbortSignal;
  /** Rejects a file that isn't what was asked for. */
  check: (file: ReceivedFile) => Promise<void>;
}

export interface TransferResult {
  status: number;
  headers: Readonly<Record<string, string>>;
  /** Of the file that has taken its place; null when the server sent none. */
  size: number | null;
}

interface Part {
  path: string;
  /** Of the whole object; null when the server doesn't tell. */
  total: number | null;
}

/**
 * Brings files to their place, each through a temporary file of its own: at its place there is never a part of one,
 * nor anything unchecked. What a broken line has brought is kept, and the next attempt fetches the rest.
 */
export class Transfers {
  private readonly running = new Set<Promise<TransferResult>>();
  /** The beginnings of objects that haven't come whole. */
  private readonly parts = new Map<string, Part>();
  /** Tells the temporary files of this process from those that an earlier one has left behind. */
  private readonly mark = Math.random().toString(36).slice(2, 10);
  private count = 0;

  constructor(private readonly files: Files) {}

  /** Resolves for every HTTP status. Rejects when the line breaks, when the check does, and when `signal` aborts. */
  async fetch(request: TransferRequest): Promise<TransferResult> {
    const transfer = this.transfer(request);
    this.running.add(transfer);
    try {
      return await transfer;
    } finally {
      this.running.delete(transfer);
    }
  }

  /** Whether a temporary file belongs to this process: the others are left-overs. */
  owns(name: string): boolean {
    return name.endsWith('.tmp') && name.includes(this.mark);
  }

  /** Gives up the parts that nobody is fetching the rest of. Never rejects. */
  async dropParts(): Promise<void> {
    const parts = [...this.parts.values()];
    this.parts.clear();
    await Promise.all(parts.map(({ path }) => this.discard(path)));
  }

  /** Completes when those that run now write no more. Never rejects. */
  async ended(): Promise<void> {
    await Promise.allSettled(this.running);
  }

  private async transfer(request: TransferRequest): Promise<TransferResult> {
    const { url, target, version, headers = {}, signal } = request;
    const object = `${extractUrlPath(url)} ${version}`;
    const begun = this.parts.get(object);
    this.parts.delete(object);
    const path = begun?.path ?? `${target}.${this.mark}${this.count++}.tmp`;
    let total: number | null = null;
    try {
      const answer = await this.files.download({
        url,
        to: path,
        headers,
        signal,
        resume: begun !== undefined,
        onProgress: (_written, announced) => (total = announced),
      });
      if (answer.status >= 500 && begun) this.parts.set(object, begun);
      if (answer.status === 416 && begun) return await this.startOver(path, request);
      if (answer.status < 200 || answer.status > 299) return { ...answer, size: null };
      // The rest of another object than the one that the part is of.
      if (begun?.total && total) requireSize(begun.total, total);
      return { ...answer, size: await this.takePlace(path, request, answer, total) };
    } catch (error) {
      if (begun && error instanceof DamagedFileError) return await this.startOver(path, request);
      // The first attempt leaves nothing behind on most devices, but from now on every byte counts.
      if (!signal.aborted && !(error instanceof DamagedFileError)) {
        this.parts.set(object, { path, total: begun?.total ?? total });
      }
      throw error;
    } finally {
      if (this.parts.get(object)?.path !== path) await this.discard(path);
    }
  }

  private async takePlace(
    path: string,
    { target, signal, check }: TransferRequest,
    { status, headers }: Omit<TransferResult, 'size'>,
    total: number | null,
  ): Promise<number> {
    const info = await this.files.info(path);
    const size = info.exists ? info.size : 0;
    const expected = status === 200 && headers['content-length'] ? Number(headers['content-length']) : total;
    // What was compressed on its way has another length here.
    if (expected && !headers['content-encoding']) requireSize(expected, size);
    if (size === 0) throw new DamagedFileError('Empty file');
    await check({ path, size, contentType: headers['content-type'] });
    if (signal.aborted) throw new Error('STALE_SESSION');
    await this.files.move(path, target);
    return size;
  }

  /** The rest didn't fit the part: the object has changed meanwhile. */
  private async startOver(path: string, request: TransferRequest): Promise<TransferResult> {
    await this.discard(path);
    return this.transfer(request);
  }

  private async discard(path: string): Promise<void> {
    await guarded(log.debug, 'Arquivo temporário não removido', () => this.files.delete(path));
  }
}
