import { extractUrlPath } from '../../media/urls';
import { LruStringMap } from './LruStringMap';

const MAX_URL_INDEX_SIZE = 1_000;

/** Which file holds the object of a URL: by the hash that names files, and by the URL's path. */
export class UrlPathIndex {
  private readonly byHash = new LruStringMap(MAX_URL_INDEX_SIZE, 'urlPathIndex');
  private readonly byPathname = new LruStringMap(MAX_URL_INDEX_SIZE, 'pathnameIndex');

  get hashSize(): number {
    return this.byHash.size;
  }

  get pathnameSize(): number {
    return this.byPathname.size;
  }

  getByHash(hash: string): string | undefined {
    return this.byHash.get(hash);
  }

  getByPathname(url: string): string | undefined {
    return this.byPathname.get(extractUrlPath(url));
  }

  setByHash(hash: string, file: string): void {
    this.byHash.set(hash, file);
  }

  /** `hash` is that of the URL. */
  set(url: string, hash: string, file: string): void {
    this.byHash.set(hash, file);
    const path = extractUrlPath(url);
    if (path) this.byPathname.set(path, file);
  }

  clear(): void {
    this.byHash.clear();
    this.byPathname.clear();
  }
}
