/** An hour in the life of a television, on a fake clock: it plays pictures, and nobody touches it. */
import { expect, test, vi } from 'vitest';

import { numberedPlaylist } from '../../simulator/service/media/playlists';
import type { KeyValueStore } from '../../src/platform';
import { Television } from '../../src/stores/tv/testing/Television';

interface QuietHour {
  itemsShown: number;
  /** The characters of each write of the key-value store. */
  writes: number[];
}

declare module 'vitest' {
  interface TaskMeta {
    quietHour?: QuietHour;
  }
}

const SECOND = 1000;
const HOUR_S = 3600;
const SECONDS_OF_AN_ITEM = [5, 8, 10, 8, 7];

test('a quiet hour', async ({ task }) => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 5, 12) });
  const tv = new Television();
  await tv.start();
  await tv.pair();
  const medias = numberedPlaylist(10).map((item, index) => ({
    ...item,
    displayDuration: SECONDS_OF_AN_ITEM[index % SECONDS_OF_AN_ITEM.length],
  }));
  tv.server.sendPlaylist(tv.state.tvId ?? '', { medias });
  // What follows a start and a new playlist isn't quiet.
  await tv.pass(600 * SECOND);

  const writes = watchWrites(tv.device.storage);
  let itemsShown = 0;
  for (let second = 0; second < HOUR_S; second += 1) {
    const { currentMediaIndex } = tv.state;
    await tv.pass(SECOND);
    if (tv.state.currentMediaIndex !== currentMediaIndex) itemsShown += 1;
  }
  expect(itemsShown).toBeGreaterThan(400);
  task.meta.quietHour = { itemsShown, writes: writes() };
}, 300_000);

/** Returns the way to read them. */
function watchWrites(storage: KeyValueStore): () => QuietHour['writes'] {
  const set = vi.spyOn(storage, 'set');
  const setMany = vi.spyOn(storage, 'setMany');
  const removals = [vi.spyOn(storage, 'remove'), vi.spyOn(storage, 'removeMany')];
  return () => [
    ...set.mock.calls.map(([, text]) => text.length),
    ...setMany.mock.calls.map(([texts]) => [...texts.values()].join('').length),
    ...removals.flatMap(({ mock }) => mock.calls.map(() => 0)),
  ];
}
