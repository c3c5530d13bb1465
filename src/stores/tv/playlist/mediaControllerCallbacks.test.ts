import { beforeEach, expect, test, vi } from 'vitest';

import { current as device } from '../../../platform/current';
import type { Media } from '../../../services/media/Media';
import { persistenceService } from '../../../services/persistenceService';
import { MediaController } from '../../../services/playlist/MediaController';
import { downloadEventQueueService } from '../../../services/queue/downloadEventQueueService';
import { createTVStore } from '../tvStore';
import { createMediaControllerCallbacks, nextRefreshNonce } from './mediaControllerCallbacks';

const media = (id: string): Media => ({
  id,
  type: 'image',
  title: id,
  url: `https://x/${id}.jpg`,
  isActive: true,
  isDownloaded: true,
  localPath: `file:///${id}.jpg`,
});
const listOf = (ids: string) => [...ids].map(media);

beforeEach(() => device.reset());

function setUp() {
  const store = createTVStore();
  const persisted = vi.spyOn(persistenceService, 'updateMediaState').mockResolvedValue();
  const positioned = vi.spyOn(persistenceService, 'savePlaylistPosition').mockResolvedValue();
  const callbacks = createMediaControllerCallbacks(store);
  const controller = new MediaController(callbacks);
  /** The item on the screen, its place, and how many items have started. */
  const screen = () => {
    const { medias, currentMediaIndex, playbackRefreshNonce } = store.getState();
    return [medias[currentMediaIndex]?.id, currentMediaIndex, playbackRefreshNonce];
  };
  return { store, persisted, positioned, callbacks, controller, screen };
}

test('every start of an item is counted, also of the same one, and a changed list starts none that stays', async () => {
  const { controller, screen, persisted, positioned } = setUp();
  await controller.setMedias(listOf('abb'));
  expect(screen()).toEqual(['a', 0, 1]);
  await controller.goToMedia(1);
  await controller.goToMedia(2);
  expect(screen()).toEqual(['b', 2, 3]);
  expect(positioned).toHaveBeenLastCalledWith({ mediaId: 'b', currentMediaIndex: 2 });

  persisted.mockClear();
  await controller.setMedias(listOf('abb').map((item) => ({ ...item, title: 'Outro' })));
  expect(persisted).not.toHaveBeenCalled();
  await controller.setMedias(listOf('xyab'));
  expect(screen()).toEqual(['b', 3, 3]);
  expect(persisted).toHaveBeenCalledOnce();

  await controller.setMedias(listOf('c'));
  expect(screen()).toEqual(['c', 0, 4]);
  await controller.goToMedia(0);
  expect(screen()).toEqual(['c', 0, 5]);
  await controller.setMedias([]);
  expect(screen()).toEqual([undefined, 0, 5]);
  controller.dispose();
});

test('finished downloads are reported, by a screen that has an id', () => {
  const { store, callbacks } = setUp();
  store.setState({ tvId: 'tv_1' });
  const enqueue = vi.spyOn(downloadEventQueueService, 'enqueue').mockResolvedValue(true);
  callbacks.onDownloadsCompleted([media('a')]);
  expect(enqueue).toHaveBeenCalledExactlyOnceWith(
    'media_status_sync',
    expect.objectContaining({
      tv_id: 'tv_1',
      medias: [expect.objectContaining({ media_id: 'a', status: 'downloaded', file_size: 0 })],
    }),
  );
  store.setState({ tvId: '' });
  callbacks.onDownloadsCompleted([media('a')]);
  expect(enqueue).toHaveBeenCalledOnce();
});

test('the refresh count begins again before numbers stop being exact', () => {
  expect(nextRefreshNonce(undefined)).toBe(1);
  expect(nextRefreshNonce(9007199254740989)).toBe(9007199254740990);
  expect(nextRefreshNonce(9007199254740990)).toBe(0);
});
