import { errorText } from '../../lib/errorText';
import { getLogger } from '../logging/getLogger';
import type { Media } from '../media/Media';
import { checkFile } from './download/checkFile';
import type { CacheRooms } from './rooms';

const log = getLogger('media-cache');

const AT_ONCE = 3;

type Rooms = Pick<
  CacheRooms,
  'device' | 'session' | 'directory' | 'urlIndex' | 'cachedFiles' | 'keptPictures' | 'transfers'
>;

/** Gives layouts their pictures from the disk, so that they show without a network. */
export class LayoutPictures {
  private readonly running = new Map<string, Promise<string | null>>();

  constructor(private readonly rooms: Rooms) {}

  /** Null when the picture has to come from its URL. Never rejects. */
  async ensureImageCached(url: string): Promise<string | null> {
    if (!url) return null;
    const running = this.running.get(url) ?? this.provide(url).finally(() => this.running.delete(url));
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
    const cached: string[] = [];
    for (let start = 0; start < distinct.length; start += AT_ONCE) {
      const group = distinct.slice(start, start + AT_ONCE);
      const paths = await Promise.all(group.map((url) => this.ensureImageCached(url)));
      cached.push(...paths.filter((path) => path !== null));
    }
    await this.rooms.keptPictures.holdForPage(cached);
    log.info('editor.prefetchImages', { total: distinct.length, cached: cached.length });
    return cached.length;
  }

  private async provide(url: string): Promise<string | null> {
    try {
      const path = await this.find(url);
      if (path) await this.rooms.keptPictures.remember(path);
      return path;
    } catch (error) {
      log.warn('ensureImageCached falhou (fallback p/ URL remota)', { error: errorText(error) });
      return null;
    }
  }

  private async find(url: string): Promise<string | null> {
    const { device, session, directory, urlIndex, cachedFiles, transfers } = this.rooms;
    const { signal } = session;
    const known = await cachedFiles.findByUrl(url);
    if (known) return known;
    const hash = await directory.hashUrl(url);
    const target = directory.fileFor(hash, url, 'image');
    // The index may still be empty shortly after the start.
    if ((await directory.sizeOf(target)) === 0) {
      if (!session.allowsDownloads) return null;
      await directory.ensureReady();
      const image: Media = { id: url, type: 'image', url };
      const check = (file: Parameters<typeof checkFile>[1]) => checkFile(image, file, device.files);
      const { size } = await transfers.fetch({ url, target, version: '', signal, check });
      if (size === null) return null;
    }
    urlIndex.set(url, hash, target);
    return target;
  }
}
