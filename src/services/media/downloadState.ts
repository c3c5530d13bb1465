/** What a media's record tells of its file, and how that passes from one version of a list to the next. */
import type { Media } from './Media';
import { isOnDisk } from './playability';
import { isProbablyUnauthorizedFirebaseUrl, urlsAreEquivalent } from './urls';

const FILE_FIELDS = [
  'localPath',
  'downloadedAt',
  'fileSize',
  'downloadSourceUrl',
  'downloadVersion',
  'replacements',
] as const;

/** Tells files apart. One that has replaced another may have its name. */
export const fileKey = ({ localPath = '', fileSize = 0 }: Media): string => `${localPath}:${fileSize}`;

export const canBeFetched = ({ url }: Media): boolean =>
  Boolean(url) && !isProbablyUnauthorizedFirebaseUrl(url ?? '');

/** Which version of its object the server has now. Empty for a media that it hasn't optimised. */
export const versionOf = ({ metadata }: Media): string => String(metadata?.optimization?.versionTs ?? '');

/** Whether the server has replaced the object under its address since the media's file was fetched. */
export function isFileOutdated(media: Media): boolean {
  const { url, downloadSourceUrl, downloadVersion } = media;
  const version = versionOf(media);
  // Lists that say nothing of a version don't disprove the file.
  if (!version || downloadVersion === undefined || downloadVersion === version) return false;
  return urlsAreEquivalent(url, downloadSourceUrl);
}

/** Whether the server names another object now. The same one on another host, or signed anew, is the same file. */
export function downloadUrlChanged({ url, downloadSourceUrl }: Media): boolean {
  return Boolean(url && downloadSourceUrl) && !urlsAreEquivalent(url, downloadSourceUrl);
}

/** Whether the media has its file, and not that of an earlier address or version. */
export function hasRightFile(media: Media): boolean {
  return isOnDisk(media) && !downloadUrlChanged(media) && !isFileOutdated(media);
}

export function withCachedFile(media: Media, localPath: string, fileSize: number): Media {
  return {
    ...withoutFile(media),
    localPath,
    fileSize,
    isDownloaded: true,
    downloadProgress: 100,
    downloadInProgress: false,
    downloadedAt: new Date().toISOString(),
    downloadVersion: versionOf(media),
    ...(media.url && { downloadSourceUrl: media.url }),
  };
}

export function withoutFile(media: Media): Media {
  const rest = { ...media };
  for (const field of FILE_FIELDS) delete rest[field];
  return { ...rest, isDownloaded: false, downloadProgress: 0 };
}

/** The item with what `known` tells of its file. */
export function preserveDownloadState(media: Media, known: Media): Media {
  const changed = withoutFile(media);
  for (const field of FILE_FIELDS) {
    if (known[field] !== undefined) Object.assign(changed, { [field]: known[field] });
  }
  const { isDownloaded = false, downloadProgress = 0 } = known;
  return { ...changed, isDownloaded, downloadProgress };
}

/** A list with what another one knows of its files. The same list when that changes nothing. */
export function withFilesOf(medias: readonly Media[], known: readonly Media[]): readonly Media[] {
  const byId = indexById(known);
  let isChanged = false;
  const merged = medias.map((media) => {
    const other = byId.get(media.id);
    if (!other || isSameFile(media, other)) return media;
    isChanged = true;
    return preserveDownloadState(media, other);
  });
  return isChanged ? merged : medias;
}

export function indexById(medias: readonly Media[]): Map<string, Media> {
  return new Map(medias.flatMap((media) => (media.id ? [[media.id, media]] : [])));
}

function isSameFile(a: Media, b: Media): boolean {
  return isOnDisk(a) === isOnDisk(b) && FILE_FIELDS.every((field) => a[field] === b[field]);
}
