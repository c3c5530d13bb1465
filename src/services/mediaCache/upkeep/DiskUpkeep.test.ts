import { expect, test } from 'vitest';

import { createMemoryDevice } from '../../../platform/memory';
import type { Media } from '../../media/Media';
import { makeRooms } from '../rooms';
import { DiskUpkeep } from './DiskUpkeep';

test('after an update, files that are gone or that lost power has emptied are to be fetched again', async () => {
  const device = createMemoryDevice();
  const rooms = makeRooms(device);
  await rooms.directory.ensureCacheDirReady();
  const item = (id: string): Media => {
    const url = `https://x/${id}.jpg`;
    const localPath = `${rooms.directory.path}${id}.jpg`;
    return { id, title: id, type: 'image', url, isActive: true, isDownloaded: true, localPath };
  };
  await rooms.storedList.save(['whole', 'empty', 'gone'].map(item));
  await device.files.writeText(item('whole').localPath ?? '', 'picture');
  await device.files.writeText(item('empty').localPath ?? '', '');

  const counts = await new DiskUpkeep(rooms).reconcileAllMediasOnDisk();
  expect(counts).toEqual({ cleanedOrphans: 0, markedForRedownload: 2, totalFilesChecked: 2 });
  const stored = (await rooms.storedList.read()) ?? [];
  expect(stored.map(({ isDownloaded }) => isDownloaded)).toEqual([true, false, false]);
});
