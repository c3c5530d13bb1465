import { expect, test, vi } from 'vitest';

import { createMemoryDevice } from '../../platform/memory';
import { ACCOUNT_KEYS } from '../persistence/storedKeys';
import { detectPostReload } from './postReload';

test('a look at the disk that fails is taken again at the next start, and one that is too slow is not', async () => {
  vi.useFakeTimers();
  const { storage } = createMemoryDevice();
  await storage.set(ACCOUNT_KEYS.POST_RELOAD, 'true');
  const counts = { cleanedOrphans: 0, markedForRedownload: 0, totalFilesChecked: 1 };
  const reconcileAllMediasOnDisk = vi.fn(async () => counts);
  const start = () =>
    detectPostReload(storage, { reconcileAllMediasOnDisk }, { markPostOTABoot: () => undefined });

  reconcileAllMediasOnDisk.mockRejectedValueOnce(new Error('disk'));
  expect(await start()).toBe(true);
  await vi.advanceTimersByTimeAsync(20_000);
  reconcileAllMediasOnDisk.mockReturnValueOnce(new Promise(() => undefined));
  expect(await start()).toBe(true);
  await vi.advanceTimersByTimeAsync(9_000);
  expect(storage.entries.has(ACCOUNT_KEYS.POST_RELOAD)).toBe(true);
  await vi.advanceTimersByTimeAsync(2_000);
  expect(await start()).toBe(false);
  expect(reconcileAllMediasOnDisk).toHaveBeenCalledTimes(2);
  vi.useRealTimers();
});
