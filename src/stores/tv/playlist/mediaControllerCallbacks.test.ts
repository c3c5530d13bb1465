import { beforeEach, expect, test, vi } from 'vitest';

import { current as device } from '../../../platform/current';
import type { Media } from '../../../services/media/Media';
import { persistenceService } from '../../../services/persistenceService';
import { downloadEventQueueService } from '../../../services/queue/downloadEventQueueService';
import { createTVStore } from '../tvStore';
import { createMediaControllerCallbacks } from './mediaControllerCallbacks';

const media = (id: string): Media => ({ id, type: 'image', title: id, url: `https://x/${id}.jpg` });

beforeEach(() => device.reset());

function setUp() {
  const store = createTVStore();
  store.setState({ medias: ['a', 'b', 'c'].map(media), currentMediaIndex: 2, tvId: 'tv_1' });
  const persisted = vi.spyOn(persistenceService, 'updateMediaState').mockResolvedValue();
  const positioned = vi.spyOn(persistenceService, 'savePlaylistPosition').mockResolvedValue();
  const callbacks = createMediaControllerCallbacks(store);
  return { store, persisted, positioned, callbacks };
}

test('the shown item stays on the screen wherever a new list has it, and an equal list changes nothing', () => {
  const { store, persisted, callbacks } = setUp();
  const before = store.getState();
  callbacks.onMediasUpdated(before.medias.map((item) => ({ ...item, title: 'new' })));
  expect(store.getState()).toBe(before);
  callbacks.onMediasUpdated(['c', 'a'].map(media));
  expect(store.getState()).toMatchObject({ currentMediaIndex: 0 });
  expect(persisted).toHaveBeenCalledOnce();
  callbacks.onMediasUpdated([]);
  expect(store.getState()).toMatchObject({ currentMediaIndex: 0, medias: [] });
});

test('the same item again is started anew, another one is remembered', () => {
  const { store, positioned, callbacks } = setUp();
  callbacks.onMediaChanged(media('c'), 2);
  expect(store.getState()).toMatchObject({ currentMediaIndex: 2, playbackRefreshNonce: 1 });
  expect(positioned).not.toHaveBeenCalled();
  callbacks.onMediaChanged(media('a'), 0);
  expect(store.getState()).toMatchObject({ currentMediaIndex: 0, playbackRefreshNonce: 1 });
  expect(positioned).toHaveBeenCalledWith({ mediaId: 'a', currentMediaIndex: 0 });
});

test('finished downloads are reported, by a screen that has an id', () => {
  const { store, callbacks } = setUp();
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
