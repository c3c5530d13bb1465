import { uptimeMs } from '../../lib/Stopwatch';
import { fileKey, withFilesOf } from '../media/downloadState';
import type { Media } from '../media/Media';
import { isOnDisk } from '../media/playability';
import { computeMediaSignature } from '../media/signatures';

/** How the engine tells its owner what it plays. */
export interface MediaControllerCallbacks {
  onRawMediasUpdated(medias: readonly Media[]): void;
  onMediasUpdated(medias: readonly Media[]): void;
  /** Also when the same item is to start again. */
  onMediaChanged(media: Media | null, index: number): void;
  onDownloadsCompleted(medias: readonly Media[]): void;
}

/** What is played, in which order, and where the screen is in it. Tells its owner only what makes a difference. */
export class PlaylistStateManager {
  medias: readonly Media[] = [];
  /** Also what is to be played later. */
  rawMedias: readonly Media[] = [];
  currentIndex = 0;
  /** When somebody last moved to an item, by the device's uptime. */
  lastChangeTimestamp = -Infinity;
  private told = '';

  constructor(private callbacks: Partial<MediaControllerCallbacks>) {}

  get currentMedia(): Media | null {
    return this.medias[this.currentIndex] ?? null;
  }

  setRawMedias(medias: readonly Media[]): void {
    this.rawMedias = medias;
    this.callbacks.onRawMediasUpdated?.(medias);
  }

  /** Takes over what `known` tells of the items' files, also of one that has vanished. */
  syncDownloadStateToRaw(known: readonly Media[]): void {
    const medias = withFilesOf(this.rawMedias, known);
    if (medias !== this.rawMedias) this.setRawMedias(medias);
  }

  /** The screen stays with the item that it shows, wherever that has moved. */
  applyPlayable(medias: readonly Media[]): void {
    const before = this.currentMedia;
    this.currentIndex = reconcileCurrentIndex(this.medias, this.currentIndex, medias);
    this.medias = medias;
    const signature = playedAs(medias);
    if (signature !== this.told) {
      this.told = signature;
      this.callbacks.onMediasUpdated?.(medias);
    }
    if (before?.id !== this.currentMedia?.id) this.tellCurrent();
  }

  /** To the item that is shown, too: it starts again. */
  markNavigated(index: number): void {
    this.currentIndex = index;
    this.lastChangeTimestamp = uptimeMs();
    this.tellCurrent();
  }

  emitDownloadsCompleted(medias: readonly Media[]): void {
    const onDisk = medias.filter(isOnDisk);
    if (onDisk.length > 0) this.callbacks.onDownloadsCompleted?.(onDisk);
  }

  /** From now on it tells nobody anything. What is on the screen stays there for the one that takes over. */
  dispose(): void {
    this.setRawMedias([]);
    this.callbacks = {};
    this.medias = [];
  }

  private tellCurrent(): void {
    this.callbacks.onMediaChanged?.(this.currentMedia, this.currentIndex);
  }
}

export function reconcileCurrentIndex(
  before: readonly Media[],
  index: number,
  after: readonly Media[],
): number {
  const shown = before[index];
  const position = shown ? after.findIndex(({ id }) => id === shown.id) : -1;
  return position >= 0 ? position : Math.min(index, Math.max(after.length - 1, 0));
}

/** A new file for the same item is a difference: the old one may be gone. */
function playedAs(medias: readonly Media[]): string {
  return `${computeMediaSignature(medias)}|${medias.map(fileKey).join('|')}`;
}
