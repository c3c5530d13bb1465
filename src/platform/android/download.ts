import { randomUUID } from 'expo-crypto';
import { DownloadTask, File } from 'expo-file-system';
import * as FileSystem from 'expo-file-system/legacy';

import { errorText } from '../../lib/errorText';
import {
  DOWNLOAD_IDLE_TIMEOUT_MS,
  idleTimeoutError,
  type DownloadRequest,
  type DownloadResult,
} from '../files';
import { lowerCaseNames } from '../lowerCaseNames';
import { strictAddress } from './strictAddress';

interface Transfer {
  finished: Promise<DownloadResult>;
  cancel(): void;
}

type Progress = (written: number, total: number) => void;

/** When all has come, the platform still reads a large film for its MD5. */
const LONGEST_CHECK_MS = 600_000;

/** Ends a transfer of the platform's that stands still or isn't wanted any more. */
export function download(request: DownloadRequest): Promise<DownloadResult> {
  const { idleTimeoutMs = DOWNLOAD_IDLE_TIMEOUT_MS, signal, onProgress } = request;
  return new Promise((resolve, reject) => {
    const giveUp = (error: Error) => {
      reject(error);
      transfer.cancel();
    };
    const startTimer = (ms = idleTimeoutMs) => setTimeout(() => giveUp(idleTimeoutError(ms)), ms);
    const abort = () => giveUp(new Error('Download aborted'));

    const start = request.resume ? continueFile : replaceFile;
    // It may throw, and then there is nothing to wait for.
    const transfer = start(request, (written, total) => {
      clearTimeout(timer);
      timer = startTimer(written === total ? LONGEST_CHECK_MS : idleTimeoutMs);
      onProgress?.(written, total < 0 ? null : total);
    });
    let timer = startTimer();
    signal?.addEventListener('abort', abort);
    if (signal?.aborted) abort();
    transfer.finished.then(resolve, reject).finally(() => {
      clearTimeout(timer);
      signal?.removeEventListener('abort', abort);
    });
  });
}

/** On the disk of the targets, so that a complete file takes its place in one step. */
const TRANSFERS = `${FileSystem.cacheDirectory}transfers/`;
let cleaning: Promise<void> | undefined;

/** What an earlier run left there only takes space, and can be as large as a film. */
export const removeLeftOvers = (): Promise<void> =>
  (cleaning ??= FileSystem.deleteAsync(TRANSFERS, { idempotent: true }).catch(() => undefined));

/** The system may have emptied the whole cache since the last time. */
async function prepareTransfers(): Promise<void> {
  await removeLeftOvers();
  await FileSystem.makeDirectoryAsync(TRANSFERS, { intermediates: true });
}

/** Receives into a file of its own, which takes the target's place when it is complete. */
function replaceFile(
  { url, to, headers = {}, md5 = false }: DownloadRequest,
  onProgress: Progress,
): Transfer {
  const temporary = TRANSFERS + randomUUID();
  const task = FileSystem.createDownloadResumable(url, temporary, { headers, md5 }, (progress) =>
    onProgress(progress.totalBytesWritten, progress.totalBytesExpectedToWrite),
  );
  const receive = async (): Promise<DownloadResult> => {
    await prepareTransfers();
    try {
      const result = await task.downloadAsync();
      if (!result) throw new Error('Download aborted');
      if (result.status >= 200 && result.status < 300) await FileSystem.moveAsync({ from: temporary, to });
      const headers = lowerCaseNames(result.headers);
      return { status: result.status, headers, ...(result.md5 && { md5: result.md5 }) };
    } finally {
      // The platform keeps a transfer and its listener, even when it is over, until somebody pauses it.
      await task.pauseAsync().catch(() => task.cancelAsync());
      // Nor does it close the file of one that has ended early: only an empty one gives back its room on the disk.
      await FileSystem.writeAsStringAsync(temporary, '').catch(() => undefined);
      await FileSystem.deleteAsync(temporary, { idempotent: true });
    }
  };
  return { finished: receive(), cancel: () => void task.cancelAsync() };
}

/** Receives into the target itself, from where it ends. */
function continueFile({ url: address, to, headers = {} }: DownloadRequest, onProgress: Progress): Transfer {
  const url = strictAddress(address);
  const target = new File(to);
  const options = {
    headers,
    onProgress: ({ bytesWritten, totalBytes }: { bytesWritten: number; totalBytes: number }) =>
      onProgress(bytesWritten, totalBytes),
  };
  const held = target.exists ? target.size : 0;
  const task =
    held > 0
      ? DownloadTask.fromSavable({ url, fileUri: to, isDirectory: false, resumeData: String(held) }, options)
      : new DownloadTask(url, target, options);
  const receive = async (): Promise<DownloadResult> => {
    try {
      await (held > 0 ? task.resumeAsync() : task.downloadAsync());
      // The platform keeps to itself which success it was, and the headers.
      return { status: 200, headers: {} };
    } catch (error) {
      const status = /\bHTTP (\d{3})\b/.exec(errorText(error))?.[1];
      if (status === undefined) throw error;
      return { status: Number(status), headers: {} };
    }
  };
  // When its turn comes, the platform forgets that it was cancelled before. The calls keep their order.
  const hasBegun = () => FileSystem.getInfoAsync(to).catch(() => undefined);
  return { finished: receive(), cancel: () => void hasBegun().then(() => task.cancel()) };
}
