/**
 * The media cache has one door, `mediaCacheService`, and these rooms behind it. Each holds one idea and is made once;
 * a room that needs others takes `CacheRooms`, or a `Pick` of it, as its constructor's argument.
 *
 * - A file gets its final name only when it is complete and checked. Everything else ends in ".tmp", and those for
 *   which `transfers.owns(name)` holds are in use; or in ".partial", which outlives a restart.
 * - Whatever waits keeps `session.signal` from before the wait, and once that is aborted it writes and reports nothing.
 * - A download that gives `isDownloaded` false changes nothing: the item keeps the file that it had.
 * - An item needs a download unless `hasRightFile(item)`.
 * - What nobody names goes through `unneeded.delete()`; who downloads a list that isn't stored yet holds it there.
 * - Attempt counts and cooldowns expire by themselves: there is no periodic clean-up to start or to stop.
 */
import { Listeners } from '../../lib/Listeners';
import { device, type Device } from '../../platform';
import type { Media } from '../media/Media';
import { type Screen, screen } from '../screen';
import { CacheSession } from './CacheSession';
import { DownloadEventSinks } from './download/DownloadEventSinks';
import { Downloader } from './download/Downloader';
import { DownloadRetryTracker } from './download/DownloadRetryTracker';
import { FreeSpace } from './download/FreeSpace';
import { HttpCacheMetadataStore } from './download/HttpCacheMetadataStore';
import { RunningDownloads } from './download/RunningDownloads';
import { Transfers } from './download/Transfers';
import { CachedFiles } from './files/CachedFiles';
import { CacheDirectory } from './files/CacheDirectory';
import { KeptPictures } from './files/KeptPictures';
import { UnneededFiles } from './files/UnneededFiles';
import { UrlPathIndex } from './files/UrlPathIndex';
import { StoredMediaList } from './StoredMediaList';

export type CacheDevice = Pick<Device, 'files' | 'storage' | 'network' | 'digests'>;

export interface CacheRooms {
  readonly device: CacheDevice;
  readonly session: CacheSession;
  readonly directory: CacheDirectory;
  readonly storedList: StoredMediaList;
  readonly urlIndex: UrlPathIndex;
  readonly cachedFiles: CachedFiles;
  /** The paths of what is on the screen. Only in memory: after a power cut nothing is. */
  readonly filesInUse: Set<string>;
  readonly isFileInUse: (path: string) => boolean;
  readonly keptPictures: KeptPictures;
  readonly unneeded: UnneededFiles;
  readonly httpCacheStore: HttpCacheMetadataStore;
  readonly retryTracker: DownloadRetryTracker;
  readonly events: DownloadEventSinks;
  /** Hear of an item whose file has turned out to be gone, or is back. */
  readonly correctionListeners: Listeners<[media: Media]>;
  readonly transfers: Transfers;
  readonly running: RunningDownloads;
  readonly downloader: Downloader;
}

export function makeRooms(on: CacheDevice = device, owner: Pick<Screen, 'isConnected'> = screen): CacheRooms {
  const session = new CacheSession();
  const directory = new CacheDirectory(on.files, on.digests);
  const storedList = new StoredMediaList(on.storage, on.files);
  const urlIndex = new UrlPathIndex();
  const filesInUse = new Set<string>();
  const isFileInUse = (path: string) => filesInUse.has(path);
  const keptPictures = new KeptPictures(on.storage, directory);
  const transfers = new Transfers(on.files);
  const unneeded = new UnneededFiles(on.files, directory, storedList, keptPictures, isFileInUse, transfers);
  const rooms = {
    device: on,
    session,
    directory,
    storedList,
    urlIndex,
    cachedFiles: new CachedFiles(directory, urlIndex, session),
    filesInUse,
    isFileInUse,
    keptPictures,
    unneeded,
    httpCacheStore: new HttpCacheMetadataStore(on.storage),
    retryTracker: new DownloadRetryTracker(),
    events: new DownloadEventSinks(),
    correctionListeners: new Listeners<[media: Media]>(),
    transfers,
    running: new RunningDownloads(),
  };
  return { ...rooms, downloader: new Downloader(rooms, new FreeSpace(on.files, unneeded, transfers), owner) };
}
