import { guarded } from '../../../lib/guarded';
import { Stopwatch } from '../../../lib/Stopwatch';
import type { Files } from '../../../platform';
import { deleteLocalMedia, listLocalMedia } from '../../localUpload/mediaPersister';
import { getLogger } from '../../logging/getLogger';
import type { Media } from '../../media/Media';
import type { UnneededFiles } from '../files/UnneededFiles';
import type { Transfers } from './Transfers';

const log = getLogger('media-cache');

const MEBIBYTE = 1024 ** 2;
const MINIMUM_FREE_BYTES = 100 * MEBIBYTE;
const DEFAULT_ESTIMATE_BYTES = 50 * MEBIBYTE;
/** A film that takes the last of the disk would cost the screen its login and its playlist. */
const LEFT_FOR_RECORDS_BYTES = 50 * MEBIBYTE;
/** Each media of a long playlist finds the disk full, and looking for what may go takes a while. */
const CLEARING_PAUSE_MS = 60_000;

interface SentFile {
  fileName: string;
  size: number;
}

/** Keeps the disk from filling up, at the cost of what nobody needs. */
export class FreeSpace {
  private readonly lastClearing = new Stopwatch();
  /** In bytes. A look for less may find enough. */
  private lastSought = 0;

  constructor(
    private readonly files: Files,
    private readonly unneeded: UnneededFiles,
    private readonly transfers: Transfers,
  ) {}

  /**
   * Rejects with "STORAGE_FULL" when there is no room for the media's file even after making some. What has come of it
   * counts as free: it would never come whole if its own beginning were in its way.
   */
  async require(media: Media, partBytes: () => Promise<number>): Promise<void> {
    const { type, metadata, size = 0 } = media;
    const { optimizedSize = 0 } = metadata?.optimization ?? {};
    const leastBytes = (optimizedSize || size || DEFAULT_ESTIMATE_BYTES) + LEFT_FOR_RECORDS_BYTES;
    const usualBytes = Math.max(2 * optimizedSize, leastBytes, MINIMUM_FREE_BYTES);
    if (await this.hasRoom(usualBytes, partBytes)) return;
    // A new screen must not stay empty for want of a film's room, nor a film keep out the one that follows it.
    const required = type === 'image' || this.unneeded.isNextToCome(media) ? leastBytes : usualBytes;
    if (required < usualBytes && (await this.hasRoom(required, partBytes))) return;
    log.error('Download bloqueado - espaço em disco insuficiente', {
      freeDiskStorageMB: Math.round((await this.freeBytes()) / MEBIBYTE),
      requiredSpaceMB: Math.round(required / MEBIBYTE),
      minimumFreeSpaceMB: MINIMUM_FREE_BYTES / MEBIBYTE,
    });
    throw new Error('STORAGE_FULL');
  }

  private async hasRoom(required: number, partBytes: () => Promise<number>): Promise<boolean> {
    const freeBytes = async () => (await this.freeBytes()) + (await partBytes());
    if ((await freeBytes()) >= required) return true;
    const sent = await this.sentByPhones();
    const sentBytes = sent.reduce((sum, { size }) => sum + size, 0);
    // Its own beginning would be among what goes.
    await this.make(required - (await this.freeBytes()) - sentBytes);
    await this.takeFromPhones(sent, required - (await freeBytes()));
    return (await freeBytes()) >= required;
  }

  /**
   * So many bytes or nothing: the former playlist, which plays until the new one is there, must not go for a file that
   * doesn't fit even then. Never rejects.
   */
  async make(bytes = 0): Promise<void> {
    if (this.lastClearing.isWithin(CLEARING_PAUSE_MS) && bytes >= this.lastSought) return;
    this.lastClearing.start();
    this.lastSought = bytes;
    await this.transfers.dropParts();
    const deleted = await this.unneeded.delete({ isSpaceShort: true, atLeastBytes: bytes });
    log.warn('Espaço em disco insuficiente - arquivos sem uso removidos', { deleted });
  }

  /** The oldest first. */
  private async sentByPhones(): Promise<SentFile[]> {
    const entries = (await listLocalMedia()).reverse();
    return Promise.all(
      entries.map(async ({ fileName, uri }) => {
        const file = await this.files.info(uri);
        return { fileName, size: file.exists ? file.size : 0 };
      }),
    );
  }

  /**
   * What phones once sent goes last, the oldest first, and only if that is enough: the account's playlist must not wait
   * behind it for ever.
   */
  private async takeFromPhones(sent: readonly SentFile[], missingBytes: number): Promise<void> {
    let missing = missingBytes;
    const chosen: string[] = [];
    for (const { fileName, size } of sent) {
      if (missing <= 0) break;
      missing -= size;
      chosen.push(fileName);
    }
    if (missing > 0 || chosen.length === 0) return;
    log.warn('Espaço em disco insuficiente - mídias enviadas do celular removidas', { files: chosen });
    for (const fileName of chosen) await deleteLocalMedia(fileName);
  }

  /** No limit when the device can't tell. */
  private async freeBytes(): Promise<number> {
    const free = await guarded(log.debug, 'Não foi possível verificar espaço em disco', () =>
      this.files.freeSpace(),
    );
    return free ?? Infinity;
  }
}
