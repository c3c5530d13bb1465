export type FileInfo =
  | { exists: false }
  | {
      exists: true;
      isDirectory: boolean;
      /** In bytes; 0 for a directory. */
      size: number;
      /** In seconds since the epoch, as the device's file system gives it. */
      modificationTime: number;
      /** Lower-case hex, only when asked for and only where the device can tell. */
      md5?: string;
    };

/**
 * For a device that hangs. A television ends what stands still by itself: it waits 5 s for each address of a server, some
 * of which may lead nowhere, and 60 s for the next byte.
 */
export const DOWNLOAD_IDLE_TIMEOUT_MS = 300_000;

/** The failure of a download that stands still; its callers know it by its first word. */
export const idleTimeoutError = (ms: number) => new Error(`DOWNLOAD_TIMEOUT: ${ms}ms exceeded`);

export interface DownloadRequest {
  url: string;
  /** The file that the body replaces once it is complete; an unfinished download doesn't touch it. */
  to: string;
  headers?: Readonly<Record<string, string>>;
  /**
   * The target is a partial file of the caller's: ask for the rest of it with a `Range` request. A 206 answer is
   * appended, another 2xx replaces, and what has come stays in it when the transfer breaks. Some devices then give
   * every success as 200, without headers.
   */
  resume?: boolean;
  /** Tell the MD5 of the whole file too, unless it was continued. On a television `info` would hold up all else for it. */
  md5?: boolean;
  /** Give up when no byte has come for this long. Without it, the device decides. */
  idleTimeoutMs?: number;
  signal?: AbortSignal;
  /** `total` is null when the server doesn't tell. */
  onProgress?: (written: number, total: number | null) => void;
}

export interface DownloadResult {
  status: number;
  /** Names in lower case. */
  headers: Readonly<Record<string, string>>;
  /** Lower-case hex, only when asked for. */
  md5?: string;
}

/**
 * The files of the application. Paths are `file://` URIs; directories end in "/".
 * A full disk keeps the system's own text in its error ("ENOSPC", "no space").
 */
export interface Files {
  /** Null where the device has none: then nothing can be written. */
  readonly documentDirectory: string | null;
  readonly cacheDirectory: string | null;
  info(path: string, options?: { md5?: boolean }): Promise<FileInfo>;
  readText(path: string): Promise<string>;
  writeText(path: string, text: string): Promise<void>;
  /** A stretch of the file as Base64; the whole file without a range. */
  readBase64(path: string, range?: { position: number; length: number }): Promise<string>;
  /** Makes the parents too; an existing directory is fine. */
  makeDirectory(path: string): Promise<void>;
  /** The names in a directory. */
  list(path: string): Promise<string[]>;
  /** Replaces the target in one step: a reader sees the old file or the new one. */
  move(from: string, to: string): Promise<void>;
  /** A missing file is fine; a directory goes with what it holds. */
  delete(path: string): Promise<void>;
  /** Lower-case hex of the file's bytes, null where the device can't tell. */
  sha256(path: string): Promise<string | null>;
  freeSpace(): Promise<number>;
  totalSpace(): Promise<number>;
  /**
   * Resolves for every HTTP status. Only a 2xx body replaces the target; rejects when the transport fails or
   * `signal` aborts.
   */
  download(request: DownloadRequest): Promise<DownloadResult>;
}
