import * as v from 'valibot';

import type { KeyValueStore } from '../../../platform';
import { GatheredWrites, type TakeChanges } from '../GatheredWrites';
import { safeJsonParse } from '../safeJsonParse';
import { ACCOUNT_KEYS } from '../storedKeys';

const KEY = ACCOUNT_KEYS.PLAYLIST_POSITION;

const PositionSchema = v.object({ mediaId: v.nullable(v.string()), currentMediaIndex: v.number() });

/** The item that shows, by its id and by its place in the list. */
export type PlaylistPosition = v.InferOutput<typeof PositionSchema>;

/** Changes with every item, so it lies apart from the playlist, which may be long. */
export class PlaylistPositionStore {
  /** What is stored, or is about to be. */
  private newest: string | null = null;
  private readonly writes: GatheredWrites;

  constructor(private readonly storage: KeyValueStore) {
    this.writes = GatheredWrites.of(storage);
  }

  save({ mediaId, currentMediaIndex }: PlaylistPosition): void {
    const text = JSON.stringify({ mediaId, currentMediaIndex });
    if (text === this.newest) return;
    this.newest = text;
    this.writes.writeSoon(this.takeChanges);
  }

  async read(): Promise<PlaylistPosition | null> {
    const text = this.newest ?? (await this.storage.get(KEY));
    return text === null ? null : safeJsonParse(text, null, PositionSchema);
  }

  async remove(): Promise<void> {
    this.forget();
    await this.writes.writeNow();
  }

  /** To be called when somebody else removes what is stored: a write that waits must not bring it back. */
  forget(): void {
    this.newest = null;
    this.writes.writeSoon(this.takeChanges);
  }

  private readonly takeChanges: TakeChanges = () => new Map([[KEY, this.newest]]);
}
