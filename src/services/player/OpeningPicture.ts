import * as v from 'valibot';

import { guarded } from '../../lib/guarded';
import { device, type Device } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { GatheredWrites } from '../persistence/GatheredWrites';
import { safeJsonParse } from '../persistence/safeJsonParse';
import { ACCOUNT_KEYS } from '../persistence/storedKeys';
import { itemsToSkip, ShortLives } from '../restart/ShortLives';

const KEY = ACCOUNT_KEYS.OPENING_PICTURE;

const log = getLogger('app-loading');

const Picture = v.object({
  file: v.string(),
  /** By the device's own date, as is the next: a clock that stands before it hasn't been set. */
  seenAt: v.number(),
  /** Null when it may be shown for good. */
  until: v.nullable(v.number()),
  /** The version of the logic that has shown it. */
  updateId: v.nullable(v.string()),
});

/** Null for what is no picture. */
const RecordSchema = v.nullable(Picture);

/**
 * The picture with which a start begins, long before the player has loaded: the one that was on the screen last. There is
 * none when that was anything else.
 */
export class OpeningPicture {
  /** Completes when the player shows something itself. */
  readonly ended: Promise<void>;
  private resolveEnded: () => void = () => undefined;
  /** What is stored, or is about to be. */
  private newest: string | null = null;
  private readonly writes: GatheredWrites;

  constructor(
    private readonly television: Pick<Device, 'storage' | 'updater'> = device,
    private readonly itemsToSkip = new ShortLives(television.storage).itemsToSkip,
  ) {
    this.writes = GatheredWrites.of(television.storage);
    this.ended = new Promise((resolve) => (this.resolveEnded = resolve));
  }

  /** Its file. Never rejects. */
  async read(): Promise<string | null> {
    const { storage, updater } = this.television;
    const [text, skipped] = await Promise.all([
      guarded(log.warn, 'Falha ao ler a primeira imagem', () => storage.get(KEY)),
      this.itemsToSkip(),
    ]);
    const record = text ? safeJsonParse(text, null, RecordSchema) : null;
    if (!record || skipped > 0) return null;
    const { file, seenAt, until, updateId } = record;
    // New logic that can't even load has to fail before anything is on the screen: then the system takes back the old one.
    if (updateId !== updater.updateId) return null;
    return until !== null && Math.max(Date.now(), seenAt) >= until ? null : file;
  }

  /** To be called with each change of what is on the screen: with null when that is no picture. */
  remember(picture: { file: string; leftMs: number | null } | null): void {
    const text = JSON.stringify(picture && this.recordOf(picture));
    if (text === this.newest) return;
    this.newest = text;
    this.writes.writeSoon(() => new Map([[KEY, this.newest]]));
  }

  end(): void {
    this.resolveEnded();
  }

  private recordOf({ file, leftMs }: { file: string; leftMs: number | null }): v.InferOutput<typeof Picture> {
    const seenAt = Date.now();
    const until = leftMs === null ? null : seenAt + leftMs;
    return { file, seenAt, until, updateId: this.television.updater.updateId };
  }
}

export const openingPicture = new OpeningPicture(device, itemsToSkip);
