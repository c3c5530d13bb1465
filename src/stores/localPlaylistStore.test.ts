import { expect, test } from 'vitest';

import { current as device } from '../platform/current';
import { LOCAL_MEDIA_DIR } from '../services/localUpload/mediaPersister';
import { toCachedMedia, useLocalPlaylistStore } from './localPlaylistStore';

const { refresh, play, next, previous, remove } = useLocalPlaylistStore.getState();
const shown = () => {
  const { items, currentIndex, isPlaying } = useLocalPlaylistStore.getState();
  return [items.map(({ id }) => id.charAt(7)).join(''), currentIndex, isPlaying];
};

test('the list follows its folder, and playback keeps its place in it', async () => {
  await refresh();
  play();
  expect(shown()).toEqual(['', 0, false]);
  for (const index of [1, 2, 3, 4]) device.files.put(`${LOCAL_MEDIA_DIR}upload_${index}_0.webm`, 'film');
  await refresh();
  play();
  previous();
  expect(shown()).toEqual(['4321', 3, true]);
  next();
  next();
  next();
  await remove('upload_2_0.webm');
  expect(shown()).toEqual(['431', 1, true]);
  await remove('upload_1_0.webm');
  expect(shown()).toEqual(['43', 1, true]);
  expect(await remove('upload_1_0/../x')).toBe(false);
  play();
  expect(shown()).toEqual(['43', 0, true]);
  const [film] = useLocalPlaylistStore.getState().items;
  expect(film && toCachedMedia(film)).not.toHaveProperty('displayDuration');
  await remove('upload_4_0.webm');
  await remove('upload_3_0.webm');
  expect(shown()).toEqual(['', 0, false]);
});
