import { BoundedMap } from '../../lib/BoundedMap';
import { guarded } from '../../lib/guarded';
import { inTime } from '../../lib/inTime';
import { InTurn } from '../../lib/InTurn';
import { device, type Device } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { fileAddressOf, type USBMediaFile, versionOf } from './usbMediaTypes';

const log = getLogger('usb-thumbnail');

const FRAME_AT_MS = 1000;
const QUALITY = 0.7;
/** A film that can't be read must not keep the others waiting. */
const FRAME_TIMEOUT_MS = 10_000;
const CAPACITY = 200;
const ENDING = '.jpg';

interface Thumbnail {
  /** Of its film. */
  version: string;
  address: string;
}

/** `made` holds what there is so far. */
type Progress = (position: number, total: number, made: ReadonlyMap<string, string>) => void;

/** The pictures by which somebody finds the files of a stick: a photo is its own, a film gives one of its frames. */
export class USBThumbnailServiceClass {
  private readonly folder: string;
  private initialized = false;
  /** Of the films, by media id. What it forgets goes from the disk, too. */
  private readonly thumbnailCache = new BoundedMap<Thumbnail>(CAPACITY, (_, { address }) => {
    void this.deleteOwn(address);
  });
  /** A television has one decoder to spare at most. */
  private readonly turns = new InTurn();

  constructor(private readonly platform: Pick<Device, 'files' | 'videoFrames'> = device) {
    this.folder = `${platform.files.cacheDirectory}usb_thumbnails/`;
    if (!platform.videoFrames) log.warn('Video frames not available - video thumbnails are disabled');
  }

  /** What an earlier run has made is there again. Never rejects. */
  async initialize(): Promise<void> {
    if (this.initialized) return;
    await guarded(log.error, 'Failed to initialize thumbnail cache', async () => {
      const { files } = this.platform;
      if (!(await files.info(this.folder)).exists) {
        await files.makeDirectory(this.folder);
        log.info('Thumbnail cache directory created');
      }
      for (const name of await files.list(this.folder)) {
        const [id = '', ...version] = name.slice(0, -ENDING.length).split('-');
        this.thumbnailCache.set(id, { version: version.join('-'), address: this.folder + name });
      }
      this.initialized = true;
    });
  }

  /** Its address, or nothing. Never rejects. */
  async generateThumbnail(file: USBMediaFile): Promise<string | undefined> {
    if (file.type === 'image') return fileAddressOf(file.path);
    if (!this.platform.videoFrames) return undefined;
    return this.turns.run(() =>
      guarded(
        (text, context) => log.warn(text, { filename: file.filename, ...context }),
        'Failed to generate video thumbnail',
        async () => (await this.findMade(file)) ?? this.makeThumbnail(file),
      ),
    );
  }

  /** By media id. It ends early when nobody wants them any more. */
  async generateThumbnailsBatch(
    medias: readonly USBMediaFile[],
    onProgress?: Progress,
    isWanted = () => true,
  ): Promise<Map<string, string>> {
    await this.initialize();
    const made = new Map<string, string>();
    let films = 0;
    for (const [index, file] of medias.entries()) {
      if (!isWanted()) break;
      onProgress?.(index + 1, medias.length, made);
      if (file.type === 'video') films += 1;
      // Further ones would push the first out again.
      if (films > CAPACITY && file.type === 'video') continue;
      const address = await this.generateThumbnail(file);
      if (address) made.set(file.id, address);
    }
    log.info('Batch thumbnail generation complete', { total: medias.length, made: made.size });
    return made;
  }

  getCachedThumbnail(id: string): string | undefined {
    return this.thumbnailCache.get(id)?.address;
  }

  async clearCache(): Promise<void> {
    this.thumbnailCache.clear();
    this.initialized = false;
    await guarded(log.error, 'Failed to clear thumbnail cache', () =>
      this.platform.files.delete(this.folder),
    );
  }

  async removeThumbnail(id: string): Promise<void> {
    const address = this.getCachedThumbnail(id);
    this.thumbnailCache.delete(id);
    if (address) await this.deleteOwn(address);
  }

  /** In bytes; 0 when it can't be read. */
  async getCacheSize(): Promise<number> {
    const { files } = this.platform;
    const size = await guarded(log.warn, 'Failed to read thumbnail cache size', async () => {
      const names = await files.list(this.folder);
      const infos = await Promise.all(names.map((name) => files.info(this.folder + name)));
      return infos.reduce((sum, info) => sum + (info.exists ? info.size : 0), 0);
    });
    return size ?? 0;
  }

  private async findMade(file: USBMediaFile): Promise<string | undefined> {
    const known = this.thumbnailCache.get(file.id);
    if (!known) return undefined;
    const isThere = (await this.platform.files.info(known.address)).exists;
    if (isThere && known.version === versionOf(file)) return known.address;
    await this.removeThumbnail(file.id);
    return undefined;
  }

  private async makeThumbnail(file: USBMediaFile): Promise<string | undefined> {
    const { id, path } = file;
    await this.initialize();
    const { files, videoFrames } = this.platform;
    const frame = await inTime(
      videoFrames?.frame(fileAddressOf(path), FRAME_AT_MS, QUALITY) ?? Promise.resolve(null),
      FRAME_TIMEOUT_MS,
      null,
    );
    if (frame === null) return undefined;
    const version = versionOf(file);
    const own = `${this.folder}${id}-${version}${ENDING}`;
    const address = await files.move(frame, own).then(
      () => own,
      () => frame,
    );
    this.thumbnailCache.set(id, { version, address });
    return address;
  }

  private async deleteOwn(address: string): Promise<void> {
    if (!address.startsWith(this.folder)) return;
    await guarded(log.warn, 'Failed to delete thumbnail', () => this.platform.files.delete(address));
  }
}

export const USBThumbnailService = new USBThumbnailServiceClass();
