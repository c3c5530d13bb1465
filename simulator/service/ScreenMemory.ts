import * as v from 'valibot';

import { samplePlaylist, type Playlist, type PlaylistItem } from './media/playlists';

/** Texts under keys that outlive a restart of the service. */
export interface Notes {
  get(key: string): string | undefined;
  set(key: string, text: string): unknown;
}

/** What the owner has made of a screen. */
export interface ScreenSettings {
  name: string;
  playlist: Playlist;
}

const Item = v.custom<PlaylistItem>((item) =>
  v.is(v.looseObject({ id: v.string(), title: v.string(), url: v.string(), order: v.number() }), item),
);
/** Without a playlist while it is the sample's, which changes with its files. */
const SettingsSchema = v.object({ name: v.string(), playlist: v.optional(v.array(Item)) });

/** Keeps the settings of the screens. */
export class ScreenMemory {
  constructor(private readonly notes: Notes) {}

  recall(tvId: string): ScreenSettings | null {
    const text = this.notes.get(tvId);
    if (text === undefined) return null;
    const { name, playlist = samplePlaylist() } = v.parse(SettingsSchema, JSON.parse(text));
    return { name, playlist };
  }

  keep(tvId: string, { name, playlist }: ScreenSettings): void {
    const isSample = playlist === samplePlaylist();
    this.notes.set(tvId, JSON.stringify({ name, ...(!isSample && { playlist }) }));
  }
}
