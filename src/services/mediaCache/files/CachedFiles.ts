import { basename } from '../../../lib/paths';
import { isFileOutdated, withCachedFile } from '../../media/downloadState';
import type { Media } from '../../media/Media';
import type { CacheSession } from '../CacheSession';
import type { CacheDirectory } from './CacheDirectory';
import { LruStringMap } from './LruStringMap';
import type { UrlPathIndex } from './UrlPathIndex';

const MAX_VERSIONS = 2_000;

/** Finds what is on the disk already. */
export class CachedFiles {
  /** Which version of its object each file is, as lists and downloads have told. */
  private readonly versions = new LruStringMap(MAX_VERSIONS, 'fileVersions');

  constructor(
    private readonly directory: CacheDirectory,
    private readonly urlIndex: UrlPathIndex,
    private readonly session: CacheSession,
  ) {}

  /** Null when the URL's file isn't there, or when the disk doesn't answer in time. */
  async findByUrl(url: string): Promise<string | null> {
    if (!url) return null;
    const path =
      this.urlIndex.getByHash(await this.directory.hashUrl(url)) ?? this.urlIndex.getByPathname(url);
    return path && (await this.directory.holds(path)) ? path : null;
  }

  /** The media with a file that was fetched for it or for another one with the same object. */
  async reuseByUrl(media: Media): Promise<Media | null> {
    const { url } = media;
    if (!url || isFileOutdated(media)) return null;
    const { signal } = this.session;
    const hash = await this.directory.hashUrl(url);
    const byHash = [...(await this.directory.hashesOf(url))].map((each) => this.urlIndex.getByHash(each));
    for (const path of new Set([...byHash, this.urlIndex.getByPathname(url)])) {
      const size = path ? await this.directory.sizeOf(path) : 0;
      if (signal.aborted) return null;
      if (!path || size === 0) continue;
      this.urlIndex.set(url, hash, path);
      return this.adopt(media, path, size);
    }
    return null;
  }

  /** The media with a file that was there before. One of unknown age plays, and counts as outdated. */
  adopt(media: Media, path: string, size: number): Media {
    return { ...withCachedFile(media, path, size), downloadVersion: this.versions.get(path) ?? '' };
  }

  noteVersion(path: string, version: string): void {
    this.versions.set(path, version);
  }

  /** Takes up the files that a list knows of; gives their number. Their names tell the hashes: a start can't wait. */
  ensureUrlIndex(medias: readonly Media[]): number {
    let known = 0;
    for (const { isDownloaded, localPath, downloadSourceUrl: url, downloadVersion } of medias) {
      if (!isDownloaded || !localPath || !url) continue;
      if (downloadVersion !== undefined) this.noteVersion(localPath, downloadVersion);
      this.urlIndex.set(url, this.directory.hashIn(basename(localPath)), localPath);
      known += 1;
    }
    return known;
  }
}
