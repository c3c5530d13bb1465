import * as v from 'valibot';

import { guarded } from '../../lib/guarded';
import { InTurn } from '../../lib/InTurn';
import { device, type KeyValueStore } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { safeJsonParse } from '../persistence/safeJsonParse';
import { toUSBMediaFile, USB_MAX_MEDIAS, type USBMediaFile } from './usbMediaTypes';

const KEY = '@quenvaris:usb_playlist';

const log = getLogger('usb-playlist-store');

const RecordSchema = v.pipe(
  v.array(
    v.object({
      /** On its stick, which can come back under any path. */
      place: v.string(),
      filename: v.string(),
      type: v.string(),
      size: v.number(),
      lastModified: v.number(),
      extension: v.string(),
    }),
  ),
  v.minLength(1),
  v.maxLength(USB_MAX_MEDIAS),
);

export type USBPlaylistRecord = v.InferOutput<typeof RecordSchema>;

export const toPlaylistRecord = (playlist: readonly USBMediaFile[], stick: string): USBPlaylistRecord =>
  playlist.map(({ path, filename, type, size, lastModified, extension }) => ({
    place: path.slice(stick.length),
    filename,
    type,
    size,
    lastModified,
    extension,
  }));

/** The files as they would lie on this stick. */
export const playlistOn = (record: USBPlaylistRecord, stick: string): USBMediaFile[] =>
  record.map(({ place, ...file }) => toUSBMediaFile({ ...file, path: stick + place }));

/** What plays from a stick, for the next start and for the stick's return. Its calls never reject. */
export class StoredUSBPlaylist {
  private readonly turns = new InTurn();

  constructor(private readonly storage: KeyValueStore = device.storage) {}

  async read(): Promise<USBPlaylistRecord | null> {
    const text = await guarded(log.error, 'Falha ao ler a playlist USB', () =>
      this.turns.run(() => this.storage.get(KEY)),
    );
    return text ? safeJsonParse(text, null, RecordSchema) : null;
  }

  async write(record: USBPlaylistRecord | null): Promise<void> {
    await guarded(log.error, 'Falha ao guardar a playlist USB', () =>
      this.turns.run(() =>
        record ? this.storage.set(KEY, JSON.stringify(record)) : this.storage.remove(KEY),
      ),
    );
  }
}
