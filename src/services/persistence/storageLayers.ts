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

/** For the other layers, once one has brought a text: a store that hangs must not hold up every start. */
const LATE_MS = 500;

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
  /** What failed last time, and has been told. */
  private readonly failing = new Set<string>();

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
        return { copies: await this.readLayers(), changes };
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
  healMissing({ copies, changes }: LayersReading, text: string): Promise<void> {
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
        const taken = await this.writeTo(broken, text);
        const { name, log } = this.options;
        const layerCount = broken.filter((layer) => taken[layer.name]).length;
        if (layerCount > 0) log.info(`${name}.heal.propagated`, { layerCount });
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

  private async readLayers(): Promise<readonly StoredCopy[]> {
    const copies = this.layers.map(({ name: layer }): StoredCopy => ({
      layer,
      text: null,
      isUnreadable: true,
    }));
    let timer: ReturnType<typeof setTimeout> | undefined;
    await new Promise<unknown>((resolve) => {
      const readings = this.layers.map(async (layer, index) => {
        const copy = await this.readLayer(layer);
        copies[index] = copy;
        if (copy.text !== null) timer ??= setTimeout(resolve, LATE_MS);
      });
      void Promise.all(readings).then(resolve);
    });
    clearTimeout(timer);
    // What comes later is too late.
    return [...copies];
  }

  private async readLayer(layer: StorageLayer): Promise<StoredCopy> {
    const { isDone, result } = await this.attempt('read', layer, () => layer.read());
    return { layer: layer.name, text: result?.trim() || null, isUnreadable: !isDone };
  }

  private async writeTo(layers: readonly StorageLayer[], text: string): Promise<Record<LayerName, boolean>> {
    const taken = { persistentStorage: false, secureStorage: false, fileSystem: false };
    await Promise.all(
      layers.map(async (layer) => {
        taken[layer.name] = (await this.attempt('write', layer, () => layer.write(text))).isDone;
      }),
    );
    return taken;
  }

  private async removeFrom(layer: StorageLayer): Promise<boolean> {
    return (await this.attempt('remove', layer, () => layer.remove())).isDone;
  }

  /** Tells of a failure once: with a full disk every reading leads to a heal in vain, and the log leads to readings. */
  private async attempt<T>(
    operation: 'read' | 'write' | 'remove',
    { name: layer }: StorageLayer,
    work: () => Promise<T>,
  ): Promise<{ isDone: boolean; result?: T }> {
    const event = `${operation}.${layer}_failed`;
    try {
      const result = await work();
      this.failing.delete(event);
      return { isDone: true, result };
    } catch (error) {
      const { name, log } = this.options;
      const tell = operation === 'write' ? log.error : log.warn;
      if (!this.failing.has(event)) tell(`${name}.${event}`, { error: errorText(error) });
      this.failing.add(event);
      return { isDone: false };
    }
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
