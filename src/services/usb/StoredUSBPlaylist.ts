import * as v from 'valibot';

import { getLogger } from '../logging/getLogger';
import { safeJsonParse } from '../persistence/safeJsonParse';
import { StoredFact, textUnder } from '../persistence/StoredFact';
import { ACCOUNT_KEYS } from '../persistence/storedKeys';
import { toUSBMediaFile, USB_MAX_MEDIAS, type USBMediaFile } from './usbMediaTypes';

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

/** What plays from a stick, for the next start and for the stick's return. */
export const storedUSBPlaylist = new StoredFact<USBPlaylistRecord>(textUnder(ACCOUNT_KEYS.USB_PLAYLIST), {
  parse: (text) => safeJsonParse(text, null, RecordSchema),
  onUnread: (context) => log.error('Falha ao ler a playlist USB', context),
  onUnwritten: (context) => log.error('Falha ao guardar a playlist USB', context),
});
