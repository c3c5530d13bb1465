/*
 * Measures, for playlists of 10, 100 and 1000 items, how long a new order takes to reach the store
 * and how long a refresh without changes takes, both beside a JSON copy of the list. The prepared
 * device already has a file for each item, and its refresh waits until the controller reports the
 * downloads as completed. Two checks guard the meaning of the times: the new list must play at
 * once, and an unchanged refresh must look at no files.
 */
import { sleep } from '../src/lib/sleep';
import { createMemoryDevice } from '../src/platform/memory';
import type { Media } from '../src/services/media/Media';
import { MediaController } from '../src/services/playlist/MediaController';
import { makeRooms } from '../src/services/mediaCache/rooms';
import { MediaCacheService } from '../src/services/mediaCacheService';
import { medianMs, type Figure } from './Figure';

const SIZES = [10, 100, 1000] as const;

const playlistOf = (size: number): Media[] =>
  Array.from({ length: size }, (_, i) => ({
    id: `media-${i}`,
    type: 'image',
    title: 'Oferta da semana',
    url: `https://media.example.com/${i}.jpg`,
    displayDuration: 10,
    isActive: true,
    status: 'ready',
  }));

/** A screen that plays a list of this size from its disk. */
async function start(size: number) {
  const device = createMemoryDevice();
  const rooms = makeRooms(device);
  const list = playlistOf(size);
  await rooms.directory.ensureCacheDirReady();
  for (const { url = '' } of list) {
    // The directory itself names the file, from the hash of the address, so that it lies where the
    // cache looks.
    const path = rooms.directory.fileFor(await rooms.directory.hashUrl(url), url, 'image');
    await device.files.writeText(path, 'picture');
  }
  const cache = new MediaCacheService(rooms);
  // Which is how long it takes to find them.
  await sleep(500);
  let medias: readonly Media[] = [];
  let ended: () => void = () => undefined;
  const controller = new MediaController(
    { onMediasUpdated: (list) => (medias = list), onDownloadsCompleted: () => ended() },
    cache,
    { refreshMediasNow: async () => undefined },
  );
  const refresh = async (list: readonly Media[]) => {
    // The resolver must be in place before setMedias, which may report completion before it
    // returns. Refreshes must not overlap: a second would replace ended, and the first would wait
    // forever.
    const isDone = new Promise<void>((resolve) => (ended = resolve));
    await controller.setMedias(list);
    await isDone;
  };
  await refresh(list);
  if (medias.length !== size) throw new Error(`${medias.length} of ${size} items play.`);
  return { device, controller, refresh, list, shown: () => medias };
}

export async function figures(): Promise<Figure[]> {
  const all: Figure[] = [];
  const messages = new Map<number, number>();
  for (const size of SIZES) {
    const { device, controller, refresh, list, shown } = await start(size);
    const copy = {
      what: 'copying the list as JSON',
      value: await medianMs(() => JSON.parse(JSON.stringify(list))),
    };

    let turned = list;
    const message = await medianMs(() => {
      // The first item goes to the end, so 0, 1, 2 becomes 1, 2, 0: the same items, yet a new
      // order in each run.
      turned = [...turned.slice(1), ...turned.slice(0, 1)];
      // Not awaited: the check on the next line demands that the list is handed on before
      // setMedias first yields.
      void controller.setMedias(turned);
      if (shown()[0]?.id !== turned[0]?.id) throw new Error('The new list is not the one that plays.');
    });
    messages.set(size, message);
    // Settles the last order, so that the refreshes timed below get a list that the controller
    // already has.
    await refresh(turned);

    const looks: string[] = [];
    const info = device.files.info.bind(device.files);
    // Notes each file that is looked at; paths that end in a slash pass unnoted.
    device.files.info = (path, options) => {
      if (!path.endsWith('/')) looks.push(path);
      return info(path, options);
    };
    const unchanged = await medianMs(() => refresh(turned));
    if (looks.length > 0) throw new Error(`An unchanged refresh looked at ${looks.length} files.`);
    all.push(
      {
        name: `From a playlist of ${size} to the new list in the store`,
        value: message,
        unit: 'ms',
        bare: copy,
      },
      { name: `A refresh that changes nothing, ${size} items`, value: unchanged, unit: 'ms', bare: copy },
    );
  }
  const [small, , large] = SIZES;
  all.push({
    name: `A new list of ${large} items beside one of ${small}`,
    value: messages.get(large) ?? Number.NaN,
    unit: 'ms',
    bare: { what: `${small} items`, value: messages.get(small) ?? Number.NaN },
  });
  return all;
}
