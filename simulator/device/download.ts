import { renameSync, rmSync, statSync } from 'node:fs';
import { open } from 'node:fs/promises';

import { idleTimeoutError, type DownloadResult } from '../../src/platform/files';
import { digest } from './TelevisionFiles';

export interface Transfer {
  url: string;
  headers: Readonly<Record<string, string>>;
  target: string;
  /** Takes the body until it is complete; null continues the target itself. */
  temporary: string | null;
  md5: boolean;
  idleTimeoutMs: number;
  signal: AbortSignal;
  onProgress: (written: number, total: number | null) => void;
}

/** Fetches a file. Only a complete 2xx body replaces the target. */
export async function download(transfer: Transfer): Promise<DownloadResult> {
  const { url, target, temporary, onProgress } = transfer;
  const held = temporary === null ? sizeOf(target) : 0;
  const patience = new Patience(transfer.idleTimeoutMs, transfer.signal);
  try {
    const response = await patience.during(
      fetch(url, {
        headers: {
          ...transfer.headers,
          // A packed body would not match the sizes that progress and resuming count in.
          'accept-encoding': 'identity',
          ...(held > 0 && { range: `bytes=${held}-` }),
        },
        signal: patience.signal,
      }),
    );
    const result = { status: response.status, headers: Object.fromEntries(response.headers) };
    if (!response.ok) {
      await response.body?.cancel();
      return result;
    }

    const isContinued = temporary === null && response.status === 206;
    if (isContinued) requireStart(response.headers.get('content-range'), held);
    const before = isContinued ? held : 0;
    const length = response.headers.get('content-length');
    const total = length === null ? null : before + Number(length);

    const file = await open(temporary ?? target, isContinued ? 'a' : 'w');
    try {
      const reader = (response.body ?? new Blob().stream()).getReader();
      let written = before;
      for (;;) {
        const { done, value } = await patience.during(reader.read());
        if (done) break;
        await file.appendFile(value);
        written += value.length;
        onProgress(written, total);
      }
    } finally {
      await file.close();
    }
    if (temporary === null) return result;
    const md5 = transfer.md5 ? { md5: await digest('md5', temporary) } : {};
    renameSync(temporary, target);
    return { ...result, ...md5 };
  } finally {
    patience.end();
    if (temporary !== null) rmSync(temporary, { force: true });
  }
}

function sizeOf(file: string): number {
  return statSync(file, { throwIfNoEntry: false })?.size ?? 0;
}

function requireStart(contentRange: string | null, held: number): void {
  if (contentRange !== null && !contentRange.startsWith(`bytes ${held}-`)) {
    throw new Error(`The server continues elsewhere than asked: ${contentRange}`);
  }
}

/** Ends a transfer that stands still for too long or isn't wanted any more, and says which it was. */
class Patience {
  private readonly silence = new AbortController();
  readonly signal: AbortSignal;

  constructor(
    private readonly ms: number,
    private readonly cancelled: AbortSignal,
  ) {
    this.signal = AbortSignal.any([cancelled, this.silence.signal]);
  }

  async during<T>(step: Promise<T>): Promise<T> {
    const timer = setTimeout(() => this.silence.abort(), this.ms);
    try {
      return await step;
    } catch (error) {
      if (this.cancelled.aborted) throw new Error('Download aborted', { cause: error });
      if (this.silence.signal.aborted) throw idleTimeoutError(this.ms);
      throw new Error('Network request failed', { cause: error });
    } finally {
      clearTimeout(timer);
    }
  }

  /** Lets go of a connection that is still open, as after a full disk. */
  end(): void {
    this.silence.abort();
  }
}
