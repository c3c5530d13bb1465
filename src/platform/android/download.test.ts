import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import { download } from './download';
import { androidFiles } from './files';

const module = vi.hoisted(() => ({
  deleted: [] as string[],
  /** Told of what has come and of how much there is. */
  onProgress: (_progress: { totalBytesWritten: number; totalBytesExpectedToWrite: number }) => {},
  answer: (_result: object) => {},
}));

vi.mock('expo-crypto', () => ({ randomUUID: () => 'a', CryptoDigestAlgorithm: {} }));
vi.mock('expo-file-system', () => ({}));
vi.mock('expo-file-system/legacy', () => {
  const done = async () => undefined;
  return {
    documentDirectory: 'file:///documents/',
    cacheDirectory: 'file:///cache/',
    deleteAsync: async (path: string) => void module.deleted.push(path),
    getFreeDiskStorageAsync: async () => (module.deleted.length > 0 ? 2 : 1),
    makeDirectoryAsync: done,
    moveAsync: done,
    createDownloadResumable: (_url: string, _to: string, _options: object, onProgress: () => void) => {
      module.onProgress = onProgress;
      return {
        downloadAsync: () => new Promise((resolve) => (module.answer = resolve)),
        pauseAsync: done,
        cancelAsync: done,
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

/** The film has come up to here, and its MD5 is there two minutes later. */
async function receive(totalBytesWritten: number) {
  const outcome = download({ url: 'https://files/a.mp4', to: 'file:///a.mp4', md5: true }).catch(String);
  await vi.advanceTimersByTimeAsync(0);
  module.onProgress({ totalBytesWritten, totalBytesExpectedToWrite: 100 });
  await vi.advanceTimersByTimeAsync(120_000);
  module.answer({ status: 200, headers: {}, md5: 'x' });
  return outcome;
}

test('gives up what stands still, but not a large film that is whole and still checked', async () => {
  expect(await receive(99)).toContain('timeout');
  expect(await receive(100)).toEqual({ status: 200, headers: {}, md5: 'x' });
});
