import { errorText } from '../../lib/errorText';
import { InTurn } from '../../lib/InTurn';
import { SingleFlight } from '../../lib/SingleFlight';
import type { TaggedLogger } from '../logging/getLogger';
import { devicePlaces, type StoragePlaces } from './storagePlaces';
import { TextFile } from './TextFile';

export type LayerName = 'persistentStorage' | 'secureStorage' | 'fileSystem';

export interface StorageLayersOptions {
  /** The first part of its log events: "{name}.read.{layer}_failed". */
  name: string;
  /** The key in the key-value store and in the secure store. */
  storageKey: string;
  /** The file in the document directory. */
  fileName: string;
  log: TaggedLogger;
}

export interface StoredCopy {
  layer: LayerName;
  /** Trimmed; null when the layer holds nothing, or can't be read. */
  text: string | null;
  isUnreadable: boolean;
}

export interface LayersReading {
  /** In the order of preference. */
  copies: readonly StoredCopy[];
  /** The changes that were asked for before this reading; it may only heal while there were none since. */
  changes: number;
}

interface StorageLayer {
  name: LayerName;
  read(): Promise<string | null>;
  write(text: string): Promise<void>;
  remove(): Promise<void>;
}

/**
 * One text kept in three places at once, so that it survives the loss of any two. Which copy counts is its owner's
 * to say. Failures of a layer go to the log and never to the caller. Operations run in turn: a reading never sees
 * half a change, and a heal never undoes a newer write or a removal.
 */
export class StorageLayers {
  private readonly layers: readonly StorageLayer[];
  private readonly turns = new InTurn();
  private readonly reading = new SingleFlight<LayersReading>();
  private readonly healing = new SingleFlight<void>();
  private changes = 0;

  constructor(
    private readonly options: StorageLayersOptions,
    places: StoragePlaces = devicePlaces,
  ) {
    this.layers = layersOf(options, places);
  }

  read(): Promise<LayersReading> {
    return this.reading.run(() =>
      this.turns.run(async () => {
        const { changes } = this;
        return { copies: await Promise.all(this.layers.map((layer) => this.readLayer(layer))), changes };
      }),
    );
  }

  /** Tells which layers took the text. */
  write(text: string): Promise<Record<LayerName, boolean>> {
    this.changes += 1;
    return this.turns.run(() => this.writeTo(this.layers, text));
  }

  /**
   * Writes `text`, which the reading yielded, into the layers that held something else; nobody needs to wait for it.
   * A layer that couldn't be read is left alone: it may hold what is newer. The persistent store also remembers which
   * copies are dead, so without it this text may be one of them, and must not spread.
   */
  heal({ copies, changes }: LayersReading, text: string): Promise<void> {
    if (copies.some(({ layer, isUnreadable }) => layer === 'persistentStorage' && isUnreadable)) {
      return Promise.resolve();
    }
    const broken = this.layers.filter(({ name }) =>
      copies.some((copy) => copy.layer === name && !copy.isUnreadable && copy.text !== text),
    );
    if (broken.length === 0) return Promise.resolve();
    return this.healing.run(() =>
      this.turns.run(async () => {
        if (changes !== this.changes) return;
        await this.writeTo(broken, text);
        const { name, log } = this.options;
        log.info(`${name}.heal.propagated`, { layerCount: broken.length });
      }),
    );
  }

  /** Tells whether every layer let go of its copy. */
  remove(): Promise<boolean> {
    this.changes += 1;
    return this.turns.run(async () => {
      const removed = await Promise.all(this.layers.map((layer) => this.removeFrom(layer)));
      return removed.every(Boolean);
    });
  }

  private async readLayer(layer: StorageLayer): Promise<StoredCopy> {
    try {
      const text = (await layer.read())?.trim() ?? '';
      return { layer: layer.name, text: text === '' ? null : text, isUnreadable: false };
    } catch (error) {
      this.report('warn', 'read', layer, error);
      return { layer: layer.name, text: null, isUnreadable: true };
    }
  }

  private async writeTo(layers: readonly StorageLayer[], text: string): Promise<Record<LayerName, boolean>> {
    const taken = { persistentStorage: false, secureStorage: false, fileSystem: false };
    await Promise.all(
      layers.map(async (layer) => {
        try {
          await layer.write(text);
          taken[layer.name] = true;
        } catch (error) {
          this.report('error', 'write', layer, error);
        }
      }),
    );
    return taken;
  }

  private async removeFrom(layer: StorageLayer): Promise<boolean> {
    try {
      await layer.remove();
      return true;
    } catch (error) {
      this.report('warn', 'remove', layer, error);
      return false;
    }
  }

  private report(level: 'warn' | 'error', operation: string, layer: StorageLayer, error: unknown): void {
    const { name, log } = this.options;
    log[level](`${name}.${operation}.${layer.name}_failed`, { error: errorText(error) });
  }
}

function layersOf(
  { storageKey, fileName }: StorageLayersOptions,
  { storage, secureStorage, files }: StoragePlaces,
): readonly StorageLayer[] {
  const file = new TextFile(fileName, files);
  return [
    {
      name: 'persistentStorage',
      read: () => storage.get(storageKey),
      write: (text) => storage.set(storageKey, text),
      remove: () => storage.remove(storageKey),
    },
    {
      name: 'secureStorage',
      read: () => secureStorage.readItem(storageKey),
      write: (text) => secureStorage.setItem(storageKey, text),
      remove: () => secureStorage.removeItem(storageKey),
    },
    {
      name: 'fileSystem',
      read: () => file.read(),
      write: (text) => file.write(text),
      remove: () => file.remove(),
    },
  ];
}
