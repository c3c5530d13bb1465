/** The formats of pictures and films that the player knows. */

export type MediaKind = 'image' | 'video';

interface Format {
  kind: MediaKind;
  /** The first is the one that the player gives. */
  extensions: readonly string[];
}

/** What a file of the format holds, letter by letter, at each of these places. */
export type MagicSignature = Readonly<Record<number, string>>;

interface UploadFormat extends Format {
  type: string;
  signature: MagicSignature;
}

/** Anybody in the shop's network can send these. What they hold has to tell the same as what the phone calls them. */
export const PHONE_FORMATS = [
  { kind: 'image', extensions: ['jpg', 'jpeg'], type: 'image/jpeg', signature: { 0: '\xff\xd8\xff' } },
  { kind: 'image', extensions: ['png'], type: 'image/png', signature: { 0: '\x89PNG\r\n\x1a\n' } },
  // A RIFF container may as well hold sound or an old film.
  { kind: 'image', extensions: ['webp'], type: 'image/webp', signature: { 0: 'RIFF', 8: 'WEBP' } },
  { kind: 'video', extensions: ['mp4'], type: 'video/mp4', signature: { 4: 'ftyp' } },
  { kind: 'video', extensions: ['webm'], type: 'video/webm', signature: { 0: '\x1a\x45\xdf\xa3' } },
] as const satisfies readonly UploadFormat[];

/** These come on sticks as well. */
const STICK_FORMATS: readonly Format[] = [
  ...PHONE_FORMATS,
  { kind: 'image', extensions: ['gif', 'bmp', 'avif'] },
  { kind: 'video', extensions: ['mkv', 'avi', 'mov', 'm4v', '3gp', 'ogg'] },
];

/** And these from the account, too. */
const ACCOUNT_FORMATS: readonly Format[] = [
  ...STICK_FORMATS,
  { kind: 'image', extensions: ['svg', 'heic'] },
  { kind: 'video', extensions: ['flv', 'm3u8'] },
];

/** By extension, in lower case. */
export const LOCAL_KINDS = kindsOf(STICK_FORMATS);
export const ACCOUNT_KINDS = kindsOf(ACCOUNT_FORMATS);

function kindsOf(formats: readonly Format[]): ReadonlyMap<string, MediaKind> {
  return new Map(formats.flatMap(({ kind, extensions }) => extensions.map((name) => [name, kind] as const)));
}
