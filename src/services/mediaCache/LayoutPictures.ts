import { BoundedMap } from '../../lib/BoundedMap';
import { guarded } from '../../lib/guarded';
import { Stopwatch } from '../../lib/Stopwatch';
import { getLogger } from '../logging/getLogger';
import type { Media } from '../media/Media';
import { extractForeignPath } from '../media/urls';
import { checkFile } from './download/checkFile';
import type { CacheRooms } from './rooms';

const log = getLogger('media-cache');

const AT_ONCE = 3;
/** What can't be drawn soon after it has come anew isn't mended by another one. */
const REPLACEMENT_PAUSE_MS = 3_600_000;
const MAX_TRACKED = 200;

type Rooms = Pick<CacheRooms, 'device' | 'session' | 'directory' | 'urlIndex' | 'keptPictures' | 'transfers'>;

/** Gives layouts their pictures from the disk, so that they show without a network. */
export class LayoutPictures {
  private readonly running = new Map<string, Promise<string | null>>();
  private readonly replacements = new BoundedMap<Stopwatch>(MAX_TRACKED);

  constructor(private readonly rooms: Rooms) {}

  /**
   * Null when the picture has to come from its URL. A damaged file is fetched anew, and stays until the new one is
   * whole. Never rejects.
   */
  async ensureImageCached(url: string, { isDamaged = false } = {}): Promise<string | null> {
    if (!url) return null;
    const running =
      this.running.get(url) ?? this.provide(url, isDamaged).finally(() => this.running.delete(url));
    this.running.set(url, running);
    return running;
  }

  /**
   * Takes all pictures of the page that the screen holds; they stay on the disk until it holds another one. Gives the
   * number of those that are there now.
   */
  async prefetchImages(urls: readonly string[]): Promise<number> {
    const distinct = [...new Set(urls)].filter((url) => url !== '');
    if (distinct.length === 0) return 0;
    const { signal } = this.rooms.session;
    const cached: string[] = [];
    for (let start = 0; start < distinct.length; start += AT_ONCE) {
      const group = distinct.slice(start, start + AT_ONCE);
      const paths = await Promise.all(group.map((url) => this.ensureImageCached(url)));
      if (signal.aborted) return 0;
      cached.push(...paths.filter((path) => path !== null));
    }
    await this.rooms.keptPictures.holdForPage(cached);
    log.info('editor.prefetchImages', { total: distinct.length, cached: cached.length });
    return cached.length;
  }

  private async provide(url: string, isDamaged: boolean): Promise<string | null> {
    const sinceReplacement = this.replacements.get(url) ?? new Stopwatch();
    const mustReplace = isDamaged && !sinceReplacement.isWithin(REPLACEMENT_PAUSE_MS);
    const found = await guarded(log.warn, 'ensureImageCached falhou (fallback p/ URL remota)', () =>
      this.find(url, mustReplace),
    );
    if (found && mustReplace) {
      sinceReplacement.start();
      this.replacements.set(url, sinceReplacement);
    }
    const path = found ?? (mustReplace ? null : await this.findFormer(url));
    if (path) await this.rooms.keptPictures.remember(path);
    return path;
  }

  private async find(url: string, mustReplace: boolean): Promise<string | null> {
    const { device, session, directory, urlIndex, transfers } = this.rooms;
    const { signal } = session;
    const hash = await directory.hashString(extractForeignPath(url));
    const target = directory.fileFor(hash, url, 'image');
    if (!mustReplace) {
      // The index may still be empty shortly after the start.
      const known = urlIndex.getByHash(hash) ?? target;
      if (await directory.holds(known)) return known;
    }
    if (!session.allowsDownloads) return null;
    await directory.ensureCacheDirReady();
    const image: Media = { id: url, type: 'image', url };
    const check = (file: Parameters<typeof checkFile>[1]) => checkFile(image, file, device.files);
    const { size } = await transfers.fetch({ url, target, version: '', signal, check });
    if (size === null) return null;
    urlIndex.setByHash(hash, target);
    return target;
  }

  /** The logic before this one named foreign pictures by their path alone, which others may share. Better than none. */
  private async findFormer(url: string): Promise<string | null> {
    const { directory } = this.rooms;
    const path = directory.fileFor(await directory.hashUrl(url), url, 'image');
    return (await directory.holds(path)) ? path : null;
  }
}
