import { guarded } from '../../../lib/guarded';
import type { DownloadResult, Files } from '../../../platform';
import { getLogger } from '../../logging/getLogger';
import { withoutSignature } from '../../media/urls';
import { readRevision } from './conditionalRequest';
import { DamagedFileError, type ReceivedFile, requireSize } from './receivedFile';

const log = getLogger('transfers');

/** Each piece costs two requests: one that brings less is a failure like any other, with the pause that follows it. */
const SMALLEST_PIECE_BYTES = 65_536;

export interface TransferRequest {
  url: string;
  /** The file that the object replaces once it is whole. Its directory must exist. */
  target: string;
  /** Which version of the URL's object, such as its checksum: the rest of one doesn't fit the beginning of another. */
  version: string;
  headers?: Readonly<Record<string, string>>;
  /** Whether `check` wants to know the file's. */
  md5?: boolean;
  signal: AbortSignal;
  /** Rejects a file that isn't what was asked for. */
  check: (file: ReceivedFile) => Promise<void>;
  /** Hears that the line has broken with a good piece more of the object here than before. */
  onPiece?: () => void;
  /**
   * Where the beginning of the object outlives a restart of the player; otherwise it goes with the process. Give each
   * checksum a name of its own, and have `check` ask for it: nobody remembers which revision of the object this is.
   */
  part?: string;
}

export interface TransferResult {
  status: number;
  headers: Readonly<Record<string, string>>;
  /** Of the file that has taken its place; null when the server sent none. */
  size: number | null;
}

/** The beginning of an object. There may be no byte of it yet. */
interface Part {
  path: string;
  /** Of which revision it is; undefined when an earlier process has fetched it. */
  revision?: string;
}

/**
 * Brings files to their place, each through a temporary file of its own: at its place there is never a part of one,
 * nor anything unchecked. What a broken line has brought is kept, and the next attempt fetches the rest.
 */
export class Transfers {
  private readonly running = new Map<Promise<TransferResult>, TransferRequest>();
  /** Of the objects that haven't come whole, and that nobody is fetching the rest of. */
  private readonly parts = new Map<string, Part>();
  /** Tells the temporary files of this process from those that an earlier one has left behind. */
  private readonly mark = Math.random().toString(36).slice(2, 10);
  private count = 0;

  constructor(private readonly files: Files) {}

  /**
   * Resolves for every HTTP status. Rejects when `check` does, when `signal` aborts, and when the line breaks without
   * having brought a good piece of an object that has begun to come: as long as it does, the next is fetched at once.
   */
  async fetch(request: TransferRequest): Promise<TransferResult> {
    const transfer = this.transferPieces(request);
    this.running.set(transfer, request);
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

  /**
   * Gives up the parts that nobody is fetching the rest of, but for those that are to outlive the process. Never rejects.
   */
  async dropParts(): Promise<void> {
    const parts = [...this.parts].filter(([, { path }]) => this.owns(path));
    for (const [key] of parts) this.parts.delete(key);
    await Promise.all(parts.map(([, { path }]) => this.discard(path)));
  }

  /** What has come of an object. Never rejects. */
  async partBytes(request: Pick<TransferRequest, 'url' | 'version' | 'part'>): Promise<number> {
    const path = this.parts.get(keyOf(request))?.path ?? request.part;
    return path === undefined ? 0 : this.sizeOf(path).catch(() => 0);
  }

  /** Whether the part belongs to an object that is on its way. */
  isFetching(part: string): boolean {
    return [...this.running.values()].some((request) => request.part === part);
  }

  /** Completes when those that run now write no more. Never rejects. */
  async ended(): Promise<void> {
    await Promise.allSettled(this.running.keys());
  }

  private async transferPieces(request: TransferRequest): Promise<TransferResult> {
    for (;;) {
      const before = await this.partBytes(request);
      try {
        return await this.transfer(request);
      } catch (error) {
        const isWorthwhile = (await this.partBytes(request)) - before >= SMALLEST_PIECE_BYTES;
        if (request.signal.aborted || !isWorthwhile) throw error;
        request.onPiece?.();
      }
    }
  }

  private async transfer(request: TransferRequest): Promise<TransferResult> {
    const { url, target, headers = {}, md5 = false, signal, part } = request;
    const to = this.temporaryFor(target);
    const hasBegun = await this.hasBegun(request);
    if (!hasBegun) await this.markBegun(request);
    // The first byte tells which revision the server has now, and begins the object anew when it is another one.
    const range = hasBegun ? { Range: 'bytes=0-0' } : {};
    try {
      const answer = await this.files.download({ url, to, headers: { ...headers, ...range }, md5, signal });
      if (hasBegun && answer.status === 206) return await this.fetchRest(request, to, answer);
      const size = isSuccess(answer) ? await this.takePlace(to, request, answer, lengthIn(answer)) : null;
      // What has begun to come outlives a refusal.
      if (hasBegun ? size !== null : part !== undefined) await this.discard(this.takePart(request).path);
      return { ...answer, size };
    } catch (error) {
      if (!hasBegun && error instanceof DamagedFileError) {
        // Only what comes in one piece is held against its MD5.
        if (part !== undefined) await this.discard(part);
      } else if (!hasBegun && (!signal.aborted || part !== undefined)) {
        // This attempt leaves nothing behind, but from now on every byte counts.
        this.parts.set(keyOf(request), this.newPart(request));
      }
      throw error;
    } finally {
      await this.discard(to);
    }
  }

  private async fetchRest(
    request: TransferRequest,
    firstByte: string,
    first: DownloadResult,
  ): Promise<TransferResult> {
    const { url, headers = {}, signal } = request;
    const part = this.takePart(request);
    const { path } = part;
    const { revision, total, condition } = readRevision(first.headers);
    let isDone = false;
    try {
      let held = await this.sizeOf(path);
      if (held === 0 || (part.revision ?? revision) !== revision) {
        await this.files.move(firstByte, path);
        held = 1;
      }
      part.revision = revision;
      let answer = first;
      if (total === null || held < total) {
        answer = await this.files.download({
          url,
          to: path,
          resume: true,
          headers: { ...headers, ...condition },
          signal,
          onProgress: (written) => {
            // The object has changed since the first byte came, and is sent from its beginning.
            if (written < held) part.revision = '';
          },
        });
        // There is no rest: it isn't the beginning of this object.
        if (answer.status === 416) part.revision = '';
        if (!isSuccess(answer)) return { ...answer, size: null };
      }
      isDone = true;
      const expected = answer.status === 200 ? (lengthIn(answer) ?? total) : total;
      const described = { status: answer.status, headers: { ...first.headers, ...answer.headers } };
      return { ...described, size: await this.takePlace(path, request, described, expected) };
    } finally {
      if (isDone || (signal.aborted && path !== request.part)) await this.discard(path);
      else this.parts.set(keyOf(request), part);
    }
  }

  private async takePlace(
    path: string,
    { target, signal, check }: TransferRequest,
    { headers, md5 }: DownloadResult,
    expected: number | null,
  ): Promise<number> {
    const size = await this.sizeOf(path);
    if (size === 0) throw new Error('Empty file');
    if (expected !== null) requireSize(expected, size);
    await check({ path, size, contentType: headers['content-type'], md5 });
    if (signal.aborted) throw new Error('STALE_SESSION');
    await this.files.move(path, target);
    return size;
  }

  private async hasBegun(request: TransferRequest): Promise<boolean> {
    if (this.parts.has(keyOf(request))) return true;
    return request.part !== undefined && (await this.files.info(request.part)).exists;
  }

  /** For a process that finds it: this one has ended in the middle, and from then on every byte counts. */
  private async markBegun({ part }: TransferRequest): Promise<void> {
    if (part === undefined) return;
    await guarded(log.debug, 'Começo não marcado', () => this.files.writeText(part, ''));
  }

  /** Nobody else continues it meanwhile. */
  private takePart(request: TransferRequest): Part {
    const part = this.parts.get(keyOf(request)) ?? this.newPart(request);
    this.parts.delete(keyOf(request));
    return part;
  }

  private newPart({ target, part }: TransferRequest): Part {
    return { path: part ?? this.temporaryFor(target) };
  }

  private temporaryFor(target: string): string {
    return `${target}.${this.mark}${this.count++}.tmp`;
  }

  private async sizeOf(path: string): Promise<number> {
    const info = await this.files.info(path);
    return info.exists ? info.size : 0;
  }

  private async discard(path: string): Promise<void> {
    await guarded(log.debug, 'Arquivo temporário não removido', () => this.files.delete(path));
  }
}

/** An address that is signed anew leads to the same object; the same path on another host may not. */
function keyOf({ url, version }: Pick<TransferRequest, 'url' | 'version'>): string {
  const [address = '', query = ''] = url.replace(/#.*/s, '').split('?');
  return `${address}${withoutSignature(query)} ${version}`;
}

const isSuccess = ({ status }: DownloadResult): boolean => status >= 200 && status < 300;

/** Null when the server doesn't tell. What was compressed on its way has another length here. */
function lengthIn({ headers }: DownloadResult): number | null {
  const length = headers['content-length'];
  return length && !headers['content-encoding'] ? Number(length) : null;
}
