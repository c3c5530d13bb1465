/*
 * Plays lists through a controller and checks what it reports through its callbacks, chiefly the
 * item and index given to onMediaChanged. Only the callbacks are replaced; the cache and the
 * screen are the controller's defaults. Steps build on the position left by the ones before, so
 * the order of the calls within a test matters.
 */
import { expect, test, vi } from 'vitest';

import type { Media } from './Media';
import { MediaController } from './MediaController';

const media = (id: string, more: Partial<Media> = {}): Media => ({
  id,
  type: 'image',
  url: `https://x/${id}.jpg`,
  ...more,
});

function setUp() {
  const callbacks = {
    onRawMediasUpdated: vi.fn(),
    onMediasUpdated: vi.fn(),
    onMediaChanged: vi.fn(),
    onDownloadsCompleted: vi.fn(),
  };
  const controller = new MediaController(callbacks);
  const shown = () => callbacks.onMediaChanged.mock.lastCall;
  return { controller, callbacks, shown };
}

test('moves around the end of the items that can be shown, and starts a single one again', async () => {
  const { controller, callbacks, shown } = setUp();
  // Only 'a' and 'b' can be shown, so 'b' has index 1 and not 3.
  const list = [media('a'), media('off', { isActive: false }), { ...media('x'), url: '' }, media('b')];
  await controller.setMedias(list);
  expect(callbacks.onRawMediasUpdated).toHaveBeenCalledWith(list);
  await controller.previousMedia();
  expect(shown()).toEqual([media('b'), 1]);
  await controller.nextMedia();
  expect(shown()).toEqual([media('a'), 0]);

  await controller.setMedias([media('a')]);
  await controller.nextMedia();
  // The moves to 'b', to 'a' and to 'a' again make three; setMedias adds none.
  expect(callbacks.onMediaChanged).toHaveBeenCalledTimes(3);
  await controller.goToMedia(7);
  expect(callbacks.onMediaChanged).toHaveBeenCalledTimes(3);
});

test('goes on at the shown item wherever a new list has it, and says when nothing is left', async () => {
  const { controller, shown } = setUp();
  await controller.setMedias(['a', 'b', 'c'].map((id) => media(id)));
  await controller.goToMedia(2);
  await controller.setMedias(['c', 'd', 'e'].map((id) => media(id)));
  // 'c' has moved from index 2 to 0, so the next is 'd'; going on from the old index would miss
  // it.
  await controller.nextMedia();
  expect(shown()).toEqual([media('d'), 1]);
  await controller.setMedias([]);
  expect(shown()).toEqual([null, 0]);
});

test('skips to the next item on the device, and to none when there is no other', async () => {
  const { controller, shown } = setUp();
  const onDevice = { isDownloaded: true, localPath: 'file:///data/c.jpg' };
  await controller.setMedias([media('a', onDevice), media('b'), media('c', onDevice)]);
  expect(controller.skipToNextCached()).toBe(true);
  expect(shown()?.[1]).toBe(2);
  await controller.setMedias([media('b'), media('c', onDevice)]);
  // 'c' is the item shown and the only one with a file, so there is nothing to skip to.
  expect(controller.skipToNextCached()).toBe(false);
});

test('a replaced controller tells nobody of the playlist that it still gets', async () => {
  const { controller, callbacks } = setUp();
  controller.dispose();
  await controller.setMedias([media('a')]);
  expect(callbacks.onMediasUpdated).not.toHaveBeenCalled();
});
