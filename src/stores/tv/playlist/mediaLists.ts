import { fileKey } from '../../../services/media/downloadState';
import type { Media } from '../../../services/media/Media';
import { extractUrlPath } from '../../../services/media/urls';

// Each signature sees one side of a list, so that an update which changes nothing visible redraws nothing.

function mediaStructuralSignature(medias: readonly Media[]): string {
  return medias.map(({ id, url }) => `${id}:${extractUrlPath(url)}`).join('|');
}

function downloadStatusSignature(medias: readonly Media[]): string {
  return medias.map((media) => `${media.id}:${media.isDownloaded ? 1 : 0}:${fileKey(media)}`).join('|');
}

function metadataSignature(medias: readonly Media[]): string {
  return medias.map(({ id, displayDuration }) => `${id}:${displayDuration ?? ''}`).join('|');
}

/** Whether the player would do anything else with the one list than with the other. */
export function materiallyDifferent(a: readonly Media[], b: readonly Media[]): boolean {
  return [mediaStructuralSignature, downloadStatusSignature, metadataSignature].some(
    (sign) => sign(a) !== sign(b),
  );
}

export function clampMediaIndex(length: number, index: number): number {
  if (length <= 0) return 0;
  return Math.min(Math.max(Number.isFinite(index) ? index : 0, 0), length - 1);
}

/** Where the screen goes on in a new list: at the item that it shows, wherever that moved. */
export function resolveCurrentMediaIndex({
  medias,
  previousIndex,
  anchorId,
}: {
  medias: readonly Media[];
  previousIndex: number;
  anchorId?: string | undefined;
}): number {
  const anchor = medias.findIndex(({ id }) => id === anchorId);
  return anchor >= 0 ? anchor : clampMediaIndex(medias.length, previousIndex);
}

/** Counts up and begins again before numbers stop being exact. */
export function nextRefreshNonce(nonce = 0): number {
  return nonce >= Number.MAX_SAFE_INTEGER - 1 ? 0 : nonce + 1;
}
