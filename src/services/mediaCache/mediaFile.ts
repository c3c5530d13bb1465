/** What a media's record tells of its file. */
import type { Media } from '../media/Media';
import { isProbablyUnauthorizedFirebaseUrl, urlsAreEquivalent } from '../media/urls';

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

export const canBeFetched = ({ url }: Media): boolean =>
  Boolean(url) && !isProbablyUnauthorizedFirebaseUrl(url ?? '');

export function withCachedFile(media: Media, localPath: string, fileSize: number): Media {
  return {
    ...media,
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
