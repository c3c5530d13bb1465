import { BoundedMap } from '../../../lib/BoundedMap';
import { computeBackoffDelay } from '../../../lib/computeBackoffDelay';
import { errorText } from '../../../lib/errorText';
import { Stopwatch } from '../../../lib/Stopwatch';
import { getLogger } from '../../logging/getLogger';
import { withCachedFile, withoutFile } from '../../media/downloadState';
import type { Media } from '../../media/Media';
import { urlsAreEquivalent } from '../../media/urls';
import type { CacheRooms } from '../rooms';

const log = getLogger('media-cache');

/** A player may fail once for reasons of its own. */
const FAILURES_OF_A_BAD_FILE = 2;
const REPLACEMENT_PAUSE_MS = 3_600_000;
const LONGEST_PAUSE_MS = 604_800_000;
const MAX_TRACKED = 200;

interface Reports {
  failures: number;
  /** What fails again soon after it isn't mended by another one. */
  lastReplacement: Stopwatch;
}

type Rooms = Pick<
  CacheRooms,
  'directory' | 'storedList' | 'httpCacheStore' | 'downloader' | 'correctionListeners'
>;

/** Fetches a file again that has vanished or that no player can open. */
export class UnplayableFiles {
  private readonly reports = new BoundedMap<Reports>(MAX_TRACKED);

  constructor(private readonly rooms: Rooms) {}

  /** The media as it is afterwards. Never rejects. */
  async report(media: Media): Promise<Media> {
    const { localPath, url, id } = media;
    if (!localPath || !url) return media;
    const reports = this.reportsOf(localPath);
    reports.failures += 1;
    try {
      const isThere = (await this.rooms.directory.sizeOf(localPath)) > 0;
      // At once: without a network it won't come back soon, and every round would stop at it.
      if (!isThere) this.rooms.correctionListeners.tell(withoutFile(media));
      if (isThere && reports.failures < FAILURES_OF_A_BAD_FILE) return media;
      if (reports.lastReplacement.isWithin(REPLACEMENT_PAUSE_MS)) return media;
      const stored = (await this.rooms.storedList.read())?.find((each) => urlsAreEquivalent(each.url, url));
      if (isThere && stored && isTooSoon(stored)) return media;
      log.warn('Arquivo ausente ou ilegível - baixando novamente', { id: id.slice(0, 8), isThere });
      const replacements = (stored?.replacements ?? 0) + (isThere ? 1 : 0);
      const replaced = await this.replace(media, url, replacements);
      // A repair that failed is tried again with the next report, as soon as the downloads allow it.
      if (replaced.isDownloaded) {
        reports.lastReplacement.start();
        reports.failures = 0;
      }
      return replaced;
    } catch (error) {
      log.warn('Arquivo não substituído', { id: id.slice(0, 8), error: errorText(error) });
      return media;
    }
  }

  private reportsOf(path: string): Reports {
    const reports = this.reports.get(path) ?? { failures: 0, lastReplacement: new Stopwatch() };
    this.reports.set(path, reports);
    return reports;
  }

  private async replace(media: Media, url: string, replacements: number): Promise<Media> {
    const { directory, storedList, httpCacheStore, downloader, correctionListeners } = this.rooms;
    const concerned = new Set<string>();
    // At once, so that a restart fetches it too.
    await storedList.change((medias) =>
      medias.map((each) => {
        if (!urlsAreEquivalent(each.url, url)) return each;
        concerned.add(each.id);
        return withoutFile(each);
      }),
    );
    // It is of a former list, which only plays until the new one is there.
    if (concerned.size === 0) return withoutFile(media);
    // Or the server would only confirm that nothing has changed.
    httpCacheStore.delete(await directory.hashUrl(url));
    const fetched = await downloader.downloadMedia(withoutFile(media), { isForced: true });
    const { isDownloaded, localPath, fileSize = 0 } = fetched;
    if (!isDownloaded || !localPath) return fetched;
    const withNewFile = (each: Media): Media => ({
      ...withCachedFile(each, localPath, fileSize),
      replacements,
    });
    await storedList.change((medias) =>
      medias.map((each) => (concerned.has(each.id) ? withNewFile(each) : each)),
    );
    const replaced = withNewFile(media);
    correctionListeners.tell(replaced);
    return replaced;
  }
}

/**
 * What this television can't play it can't play tomorrow either, and each attempt costs the whole file. By the date, since
 * the television restarts every night.
 */
function isTooSoon({ replacements = 0, downloadedAt = '' }: Media): boolean {
  const pauseMs = computeBackoffDelay({
    attempt: replacements,
    baseMs: REPLACEMENT_PAUSE_MS,
    maxMs: LONGEST_PAUSE_MS,
  });
  return replacements > 0 && Math.abs(Date.now() - Date.parse(downloadedAt)) < pauseMs;
}
