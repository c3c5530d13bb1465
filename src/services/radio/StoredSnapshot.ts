import { InTurn } from '../../lib/InTurn';
import { device, type KeyValueStore } from '../../platform';
import { safeJsonParse } from '../persistence/safeJsonParse';
import { type RadioSnapshot, snapshotSchema } from './programme';

export const NO_PROGRAMME: RadioSnapshot = { version: null, config: null, audios: [], index: {} };

/** A programme with its files, under a key of its own. The last write wins, however long an earlier one takes. */
export class StoredSnapshot {
  private readonly turns = new InTurn();

  constructor(
    private readonly key: string,
    private readonly storage: KeyValueStore = device.storage,
  ) {}

  /** Null when there is none. */
  async read(): Promise<RadioSnapshot | null> {
    const text = await this.turns.run(() => this.storage.get(this.key));
    return text === null ? null : safeJsonParse(text, NO_PROGRAMME, snapshotSchema);
  }

  write({ version, config, audios, index }: RadioSnapshot): Promise<void> {
    const text = JSON.stringify({ version, config, audios, index });
    return this.turns.run(() => this.storage.set(this.key, text));
  }

  remove(): Promise<void> {
    return this.turns.run(() => this.storage.remove(this.key));
  }
}
