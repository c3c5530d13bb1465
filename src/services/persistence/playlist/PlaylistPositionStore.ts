import * as v from 'valibot';

import { safeJsonParse } from '../../logging/safeJsonParse';
import type { KeyValueStore } from '../../../platform';

const KEY = '@quenvaris:playlist_position';

const PositionSchema = v.object({ mediaId: v.nullable(v.string()), currentMediaIndex: v.number() });

/** The item that shows, by its id and by its place in the list. */
export type PlaylistPosition = v.InferOutput<typeof PositionSchema>;

/** Changes with every item, so it lies apart from the playlist, which may be long. */
export class PlaylistPositionStore {
  private stored: string | null = null;

  constructor(private readonly storage: KeyValueStore) {}

  async save({ mediaId, currentMediaIndex }: PlaylistPosition): Promise<void> {
    const text = JSON.stringify({ mediaId, currentMediaIndex });
    if (text === this.stored) return;
    await this.storage.set(KEY, text);
    this.stored = text;
  }

  async read(): Promise<PlaylistPosition | null> {
    const text = await this.storage.get(KEY);
    return text === null ? null : safeJsonParse(text, null, PositionSchema);
  }

  async remove(): Promise<void> {
    this.forget();
    await this.storage.remove(KEY);
  }

  /** To be called when somebody else has removed what is stored. */
  forget(): void {
    this.stored = null;
  }
}
