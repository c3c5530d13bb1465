import { guarded } from '../../../lib/guarded';
import { inTime } from '../../../lib/inTime';
import type { Digests, Files } from '../../../platform';
import { getLogger } from '../../logging/getLogger';
import type { Media, MediaType } from '../../media/Media';
import { extractForeignPath, extractUrlPath } from '../../media/urls';
import { LruStringMap } from './LruStringMap';

const log = getLogger('media-cache');

const DIGEST_LIMIT_MS = 2_000;
/** A video player that asks for its file must not wait for a disk that hangs. */
const LOOK_LIMIT_MS = 5_000;

const DEFAULT_EXTENSIONS: Readonly<Record<MediaType, string>> = { video: 'mp4', image: 'jpg', text: 'bin' };

/**
 * The logic before this one, which a failed update brings back, deletes what has this ending. Anything else that begins
 * with a film's hash it would play.
 */
const PART_ENDING = '.partial';

/** The folder of the cached files, and how they are named. */
export class CacheDirectory {
  /** Ends in "/". */
  readonly path: string;
  private readonly hashes = new LruStringMap(2_000, 'urlHashes');

  constructor(
    private readonly files: Files,
    private readonly digests: Digests,
  ) {
    this.path = `${files.documentDirectory ?? ''}media_cache/`;
  }

  async ensureCacheDirReady(): Promise<void> {
    if ((await this.files.info(this.path)).exists) return;
    await this.files.makeDirectory(this.path);
    log.info('Diretório de cache criado', { path: this.path });
  }

  /** Empty while the directory doesn't exist. */
  async names(): Promise<string[]> {
    return (await this.files.info(this.path)).exists ? this.files.list(this.path) : [];
  }

  /** In bytes; 0 for a file that isn't there. Rejects when the disk doesn't answer. */
  async sizeOf(path: string): Promise<number> {
    const info = await this.files.info(path);
    return info.exists && !info.isDirectory ? info.size : 0;
  }

  /** In bytes. Never rejects. */
  async totalSize(): Promise<number> {
    const names = await guarded(log.error, 'Erro ao calcular tamanho do cache', () => this.names());
    const sizes = await Promise.allSettled((names ?? []).map((name) => this.sizeOf(this.path + name)));
    const unknown = sizes.filter(({ status }) => status === 'rejected').length;
    if (unknown > 0) log.warn('Erros ao calcular tamanho do cache', { unknown, totalFiles: sizes.length });
    return sizes.reduce((sum, size) => sum + (size.status === 'fulfilled' ? size.value : 0), 0);
  }

  /** For the way to the screen: false as well when the disk doesn't answer soon. Never rejects. */
  async holds(path: string): Promise<boolean> {
    return (await inTime(this.sizeOf(path), LOOK_LIMIT_MS, 0).catch(() => 0)) > 0;
  }

  /** The same for all addresses of one stored object. It begins the name of the object's file. */
  hashUrl(url: string): Promise<string> {
    return this.hashString(extractUrlPath(url) || url);
  }

  /** Also the one by which the player named, for a while, what it had from hosts that it didn't know. */
  async hashesOf(url: string): Promise<Set<string>> {
    return new Set([await this.hashUrl(url), await this.hashString(extractForeignPath(url))]);
  }

  async hashString(text: string): Promise<string> {
    const known = this.hashes.get(text);
    if (known) return known;
    const hash = await inTime(this.digests.hex('SHA-1', text), DIGEST_LIMIT_MS, null).catch(() => null);
    // Not kept: the next look may find the digests at work again.
    if (!hash) return String(Math.abs(simpleHash(text)));
    this.hashes.set(text, hash);
    return hash;
  }

  fileFor(hash: string, url: string, type: MediaType): string {
    return `${this.path}${hash}.${getFileExtension(url, type)}`;
  }

  /**
   * Where the beginning of a film waits for the rest, also over a restart. Undefined when nothing tells its version: the
   * rest of another one doesn't fit.
   */
  partFor(hash: string, { type, size, metadata }: Media): string | undefined {
    const { md5, versionTs, optimizedSize } = metadata?.optimization ?? {};
    const version = String(md5 || versionTs || optimizedSize || size || '').replace(/[^\w-]/g, '');
    return type === 'video' && version
      ? `${this.path}${hash}.${version.slice(0, 80)}${PART_ENDING}`
      : undefined;
  }

  /** The hash that a file's name begins with. */
  hashIn(name: string): string {
    return name.replace(/\..*$/, '');
  }
}

export const isPart = (name: string): boolean => name.endsWith(PART_ENDING);

function getFileExtension(url: string, type: MediaType): string {
  const pieces = url.split('.');
  const last = pieces.length > 1 ? pieces.at(-1)?.split('?')[0] : undefined;
  // Anything but letters and digits would lead out of the directory, or be no name at all.
  return last !== undefined && /^\w{0,4}$/.test(last) ? last : DEFAULT_EXTENSIONS[type];
}

/** For devices without digests. */
function simpleHash(text: string): number {
  let hash = 0;
  for (let index = 0; index < text.length; index++) hash = (Math.imul(hash, 31) + text.charCodeAt(index)) | 0;
  return hash;
}
