import { InTurn } from '../../lib/InTurn';
import { SingleFlight } from '../../lib/SingleFlight';
import { getLogger } from '../logging/getLogger';
import { StorageLayers, type StoredCopy } from '../persistence/storageLayers';
import type { StoragePlaces } from '../persistence/storagePlaces';
import { DEVICE_KEYS } from '../persistence/storedKeys';
import { isAcceptable, isCanonicalGenerated, isLegacyFallback } from './tvId';

export interface SaveTvIdOptions {
  /** Replace a different id that is stored. */
  force?: boolean;
  /** The id comes from elsewhere, so that its form surprises nobody. */
  allowNonCanonical?: boolean;
}

export interface SaveTvIdResult {
  /** The id is now the stored one. */
  saved: boolean;
  /** The id in effect. */
  canonical: string;
}

const log = getLogger('tv-id-persistence');

/** The TV id in three storage layers: written once, and after that only replaced by force. */
export class TvIdPersistence {
  private readonly layers: StorageLayers;
  private readonly reading = new SingleFlight<string | null>();
  private readonly changes = new InTurn();
  /** Forced, and not in every layer yet: while the player runs it counts all the same. */
  private forced: string | null = null;
  /** Removed, though a layer still has it: the server would turn the screen away under it again and again. */
  private removed: string | null = null;

  constructor(places?: StoragePlaces) {
    this.layers = new StorageLayers(
      {
        name: 'tvIdPersistence',
        storageKey: DEVICE_KEYS.TV_ID,
        fileName: 'quenvaris-tv-id.txt',
        log,
      },
      places,
    );
  }

  /** Never rejects. */
  getTvId(): Promise<string | null> {
    return this.reading.run(() => this.read());
  }

  /** Rejects for what is no TV id, and when no layer took it. */
  async saveTvId(
    tvId: string,
    { force = false, allowNonCanonical = false }: SaveTvIdOptions = {},
  ): Promise<SaveTvIdResult> {
    if (!isAcceptable(tvId)) {
      log.error('tvIdPersistence.save.invalid_input', { tvId });
      throw new Error(`Invalid tvId format: ${String(tvId)}`);
    }
    const id = tvId.trim();
    if (!allowNonCanonical && !isCanonicalGenerated(id)) {
      log.warn('tvIdPersistence.save.non_canonical_format', { tvId: id });
    }
    return this.changes.run(async () => {
      if (force) {
        this.forced = id;
        this.removed = null;
      }
      const stored = force ? null : await this.read();
      if (stored === null) {
        const isFirst = await this.write(id);
        return { saved: isFirst || !force, canonical: id };
      }
      if (stored !== id) {
        log.warn('tvIdPersistence.save.write_once_blocked', { requestedTvId: id, storedTvId: stored });
      }
      return { saved: stored === id, canonical: stored };
    });
  }

  /** Tells whether the id is gone from every layer. Never rejects. */
  clearTvId(): Promise<boolean> {
    return this.changes.run(async () => {
      const tvId = await this.read();
      this.forced = null;
      const isGone = await this.layers.remove();
      if (!isGone) this.removed = tvId ?? this.removed;
      log.info('tvIdPersistence.clear.complete', { layerCount: 3, isGone });
      return isGone;
    });
  }

  prepareForOTAReload(): void {
    this.reading.forget();
  }

  private async read(): Promise<string | null> {
    const reading = await this.layers.read();
    const legacy = reading.copies.filter(({ text }) => text !== null && isLegacyFallback(text));
    if (legacy.length > 0) {
      log.error('tvIdPersistence.get.legacy_fallback_detected', { layers: legacy.map(({ layer }) => layer) });
    }
    const copies = reading.copies.filter(({ text }) => isAcceptable(text) && text !== this.removed);
    if (reading.copies.every(({ text }) => text === this.forced)) this.forced = null;
    const tvId = this.forced ?? copies[0]?.text ?? null;
    if (tvId === null) {
      log.info('tvIdPersistence.get.not_found', {
        ...Object.fromEntries(reading.copies.map(({ layer, text }) => [layer, text !== null])),
        hasLegacy: legacy.length > 0,
      });
      return null;
    }
    if (copies.some(({ text }) => text !== tvId)) {
      log.error('tvIdPersistence.get.conflict', maskedByLayer(copies));
    }
    void this.layers.healMissing(reading, tvId);
    return tvId;
  }

  /** Tells whether the next start will surely find it: a layer that didn't take it may hold another. */
  private async write(tvId: string): Promise<boolean> {
    const taken = await this.layers.write(tvId);
    const results = Object.values(taken);
    const successCount = results.filter(Boolean).length;
    if (successCount === 0) {
      log.error('tvIdPersistence.save.all_layers_failed');
      throw new Error('Failed to persist tvId to any storage layer');
    }
    log.info('tvIdPersistence.save.success', { ...taken, successCount, totalLayers: results.length });
    if (successCount === results.length) return true;
    const { copies } = await this.layers.read();
    return copies.find(({ text, isUnreadable }) => isUnreadable || isAcceptable(text))?.text === tvId;
  }
}

export const tvIdPersistence = new TvIdPersistence();

/** The log masks fields that are named after a TV id. */
function maskedByLayer(copies: readonly StoredCopy[]): Record<string, string | null> {
  return Object.fromEntries(copies.map(({ layer, text }) => [`${layer}.tvId`, text]));
}
