import { errorText } from '../../lib/errorText';
import { getLogger } from '../logging/getLogger';
import { StorageLayers, type StoredCopy } from './storageLayers';
import { devicePlaces, type StoragePlaces } from './storagePlaces';

export interface TripleRedundantStoreOptions {
  /** Its logger tag, and the first part of its log events and error messages. */
  name: string;
  storageKey: string;
  fileName: string;
  /** Which texts count as a value. */
  validate: (text: string) => boolean;
  /** Chooses among different valid texts, given in layer order. Without it the first one wins. */
  resolveConflict?: (texts: readonly string[]) => string | Promise<string>;
}

/** What could be read; when `isUnreadable`, there may be a value, or a newer one, that couldn't. */
export interface TextReading {
  text: string | null;
  isUnreadable: boolean;
}

export interface TripleRedundantStore {
  /** Never rejects. */
  get(): Promise<TextReading>;
  /** Rejects when the text isn't valid, or when no layer took it. */
  save(text: string): Promise<{ saved: true; layers: number }>;
  /** Tells whether every copy is gone. Never rejects. */
  clear(): Promise<boolean>;
}

type ValidCopy = StoredCopy & { text: string };

/** Keeps one text in three layers, takes the valid one on reading and heals the others with it. */
export function createTripleRedundantStore(
  { name, storageKey, fileName, validate, resolveConflict }: TripleRedundantStoreOptions,
  places: StoragePlaces = devicePlaces,
): TripleRedundantStore {
  const log = getLogger(name);
  const layers = new StorageLayers({ name, storageKey, fileName, log }, places);
  let running: Promise<unknown> | null = null;

  async function resolve(candidates: readonly ValidCopy[], first: string): Promise<string> {
    const texts = [...new Set(candidates.map(({ text }) => text))];
    if (texts.length === 1) return first;
    log.error(`${name}.get.conflict`, {
      sources: candidates.map(({ layer }) => layer),
      resolved_by: resolveConflict ? 'content_recency' : 'layer_order',
    });
    if (!resolveConflict) return first;
    try {
      return await resolveConflict(texts);
    } catch (error) {
      log.warn(`${name}.resolve_conflict_failed`, {
        error: errorText(error),
        note: 'Fallback p/ ordem de camada (primeiro válido)',
      });
      return first;
    }
  }

  async function write(text: string): Promise<{ saved: true; layers: number }> {
    const taken = await layers.write(text);
    const successCount = Object.values(taken).filter(Boolean).length;
    if (successCount === 0) {
      log.error(`${name}.save.all_layers_failed`);
      throw new Error(`${name}: failed to persist to any storage layer`);
    }
    log.info(`${name}.save.success`, { ...taken, successCount });
    return { saved: true, layers: successCount };
  }

  return {
    async get() {
      const reading = await layers.read();
      const isUnreadable = reading.copies.some((copy) => copy.isUnreadable);
      const candidates = reading.copies.filter(
        (copy): copy is ValidCopy => copy.text !== null && validate(copy.text),
      );
      const [first] = candidates;
      if (!first) return { text: null, isUnreadable };
      const text = await resolve(candidates, first.text);
      void layers.healMissing(reading, text);
      return { text, isUnreadable };
    },

    async save(text) {
      if (!validate(text)) throw new Error(`${name}: invalid value rejected by validate()`);
      // A save that waited for a failed one shares its failure.
      const save = (running ?? Promise.resolve()).then(() => write(text));
      running = save;
      try {
        return await save;
      } finally {
        if (running === save) running = null;
      }
    },

    async clear() {
      const isGone = await layers.remove();
      log.info(`${name}.clear.done`);
      return isGone;
    },
  };
}
