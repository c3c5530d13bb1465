import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { download } from './download';
import { androidFiles } from './files';

const module = vi.hoisted(() => ({
  deleted: [] as string[],
  /** What has come of files that the module hasn't closed: the disk keeps the room of one that is deleted. */
  open: new Map<string, number>(),
  lostBytes: 0,
  isOnLine: false,
  /** Told of what has come and of how much there is. */
  onProgress: (_progress: { totalBytesWritten: number; totalBytesExpectedToWrite: number }) => {},
  answer: (_result: object | null) => {},
}));

vi.mock('expo-crypto', () => ({ randomUUID: () => 'a', CryptoDigestAlgorithm: {} }));
vi.mock('expo-file-system', () => ({
  File: class {
    exists = true;
    size = 50;
  },
  DownloadTask: class {
    static fromSavable = () => new this();
    /** The call waits for its turn, and then knows of no earlier cancellation. */
    async resumeAsync() {
      await Promise.resolve();
      module.isOnLine = true;
      return new Promise(() => undefined);
    }
    cancel() {
      module.isOnLine = false;
    }
  },
}));
vi.mock('expo-file-system/legacy', () => {
  const done = async () => undefined;
  return {
    documentDirectory: 'file:///documents/',
    cacheDirectory: 'file:///cache/',
    deleteAsync: async (path: string) => {
      module.deleted.push(path);
      module.lostBytes += module.open.get(path) ?? 0;
    },
    getInfoAsync: done,
    getFreeDiskStorageAsync: async () => (module.deleted.length > 0 ? 2 : 1),
    makeDirectoryAsync: done,
    moveAsync: async ({ from }: { from: string }) => void module.open.delete(from),
    writeAsStringAsync: async (path: string, text: string) => void module.open.set(path, text.length),
    createDownloadResumable: (_url: string, to: string, _options: object, onProgress: () => void) => {
      module.onProgress = onProgress;
      module.open.set(to, 50);
      return {
        downloadAsync: () => new Promise((resolve) => (module.answer = resolve)),
        pauseAsync: done,
        cancelAsync: async () => module.answer(null),
      };
    },
  };
});

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('half a film that a power cut has left behind keeps no other out', async () => {
  expect(await androidFiles.freeSpace()).toBe(2);
  expect(module.deleted).toEqual(['file:///cache/transfers/']);
});

/** The film has come up to here, and its MD5 is there eight minutes later. */
async function receive(totalBytesWritten: number) {
  const outcome = download({ url: 'https://files/a.mp4', to: 'file:///a.mp4', md5: true }).catch(String);
  await vi.advanceTimersByTimeAsync(0);
  module.onProgress({ totalBytesWritten, totalBytesExpectedToWrite: 100 });
  await vi.advanceTimersByTimeAsync(480_000);
  module.answer({ status: 200, headers: {}, md5: 'x' });
  return outcome;
}

test('gives up what stands still, but not a large film that is whole and still checked', async () => {
  expect(await receive(99)).toContain('DOWNLOAD_TIMEOUT');
  expect(module.lostBytes).toBe(0);
  expect(await receive(100)).toEqual({ status: 200, headers: {}, md5: 'x' });
});

test('the rest of a film that is removed as soon as it is asked for doesn’t come', async () => {
  const removal = new AbortController();
  const request = { url: 'https://files/a.mp4', to: 'file:///a.mp4', resume: true, signal: removal.signal };
  const outcome = download(request).catch(String);
  removal.abort();
  expect(await outcome).toContain('aborted');
  await vi.advanceTimersByTimeAsync(0);
  expect(module.isOnLine).toBe(false);
});
