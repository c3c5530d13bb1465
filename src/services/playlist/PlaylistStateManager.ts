import { uptimeMs } from '../../lib/Stopwatch';
import { withFilesOf } from '../media/downloadState';
import type { Media } from '../media/Media';
import { isOnDisk } from '../media/playability';
import { resolveCurrentMediaIndex, withUnchanged } from './playlistChanges';

/** How the engine tells its owner what it plays. */
export interface MediaControllerCallbacks {
  onRawMediasUpdated(medias: readonly Media[]): void;
  /** `index` is where the screen is in it. The item there goes on when it was on the screen before. */
  onMediasUpdated(medias: readonly Media[], index: number): void;
  /** An item starts from its beginning, be it another one or the same again. Null when nothing is left to be shown. */
  onMediaChanged(media: Media | null, index: number): void;
  onDownloadsCompleted(medias: readonly Media[]): void;
}

/** A place in a list: the item may have moved since, or stand there more than once. */
export interface PlaylistPlace {
  mediaId: string | null;
  currentMediaIndex: number;
  /** So many items after it. */
  skipped?: number;
}

const BEGINNING: PlaylistPlace = { mediaId: null, currentMediaIndex: 0 };

/** The owner of what is played, in which order, and of where the screen is in it. Tells what makes a difference. */
export class PlaylistStateManager {
  /** The same objects for as long as nothing changes that could be seen. */
  medias: readonly Media[] = [];
  /** Also what is to be played later. */
  rawMedias: readonly Media[] = [];
  currentIndex = 0;
  /** When somebody last moved to an item, by the device's uptime. */
  lastChangeTimestamp = -Infinity;
  /** Of the first list that has something to show. */
  startingPlace = BEGINNING;
  private told: readonly Media[] | null = null;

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
    const place: PlaylistPlace = before
      ? { mediaId: before.id, currentMediaIndex: this.currentIndex }
      : this.startingPlace;
    if (medias.length > 0) this.startingPlace = BEGINNING;
    this.medias = withUnchanged(this.medias, medias);
    const index = resolveCurrentMediaIndex({
      medias,
      previousIndex: place.currentMediaIndex,
      anchorId: place.mediaId,
    });
    this.currentIndex = (index + (place.skipped ?? 0)) % Math.max(medias.length, 1);
    if (this.medias !== this.told) {
      this.told = this.medias;
      this.callbacks.onMediasUpdated?.(this.medias, this.currentIndex);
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
