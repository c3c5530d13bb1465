import { versionOf } from './downloadState';
import type { Media } from './Media';
import { extractUrlPath } from './urls';

/** Equal for two lists that play alike: the same items in the same order, with the same times and versions. */
export function computeMediaSignature(medias: readonly Media[]): string {
  return medias.map((media) => [...contentOf(media), media.displayDuration ?? ''].join(':')).join('|');
}

/** Equal for two lists that need the same files, in whatever order. */
export function computeSignature(medias: readonly Media[]): string {
  return medias
    .map((media) => contentOf(media).join(':'))
    .sort()
    .join('|');
}

function contentOf(media: Media) {
  const { id, url, scheduleStart, scheduleEnd } = media;
  return [id, extractUrlPath(url), scheduleStart ?? '', scheduleEnd ?? '', versionOf(media)];
}
