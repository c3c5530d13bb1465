/** What is known of an item's file, and how it passes from one version of a list to the next. */
import type { Media } from './Media';
import { isOnDisk } from './playability';
import { urlsAreEquivalent } from './urls';

const FILE_FIELDS = [
  'localPath',
  'downloadedAt',
  'fileSize',
  'downloadSourceUrl',
  'downloadVersion',
] as const;

export function indexById(medias: readonly Media[]): Map<string, Media> {
  return new Map(medias.flatMap((media) => (media.id ? [[media.id, media]] : [])));
}

export function withoutFile(media: Media): Media {
  const rest = { ...media };
  for (const field of FILE_FIELDS) delete rest[field];
  return { ...rest, isDownloaded: false, downloadProgress: 0 };
}

/** The item with what `known` tells of its file. */
export function withFileOf(media: Media, known: Media): Media {
  const changed = withoutFile(media);
  for (const field of FILE_FIELDS) {
    if (known[field] !== undefined) Object.assign(changed, { [field]: known[field] });
  }
  const { isDownloaded = false, downloadProgress = 0 } = known;
  return { ...changed, isDownloaded, downloadProgress };
}

/** Tells files apart. One that has replaced another may have its name. */
export const fileKey = ({ localPath = '', fileSize = 0 }: Media): string => `${localPath}:${fileSize}`;

/** The same object on another host, or signed anew, is the same file. */
export function downloadUrlChanged({ url }: Media, { downloadSourceUrl }: Media): boolean {
  return Boolean(url && downloadSourceUrl) && !urlsAreEquivalent(url, downloadSourceUrl);
}

/** A list with what another one knows of its files. The same list when that changes nothing. */
export function withFilesOf(medias: readonly Media[], known: readonly Media[]): readonly Media[] {
  const byId = indexById(known);
  let isChanged = false;
  const merged = medias.map((media) => {
    const other = byId.get(media.id);
    if (!other || isSameFile(media, other)) return media;
    isChanged = true;
    return withFileOf(media, other);
  });
  return isChanged ? merged : medias;
}

/** The same, but what `known` doesn't have stays as it is. */
export function withFilesOnDisk(medias: readonly Media[], known: readonly Media[]): readonly Media[] {
  return withFilesOf(medias, known.filter(isOnDisk));
}

function isSameFile(a: Media, b: Media): boolean {
  return isOnDisk(a) === isOnDisk(b) && FILE_FIELDS.every((field) => a[field] === b[field]);
}
