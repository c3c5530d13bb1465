import { Stopwatch, uptimeMs } from '../../lib/Stopwatch';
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
  /** So many items after it. The last of those that are passed over may have ended the player. */
  skipped?: number;
}

/** So long does the list go on without an item that may have ended the player. */
const SUSPICION_MS = 600_000;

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
  private suspectId: string | null = null;
  private readonly suspicion = new Stopwatch();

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
  applyPlayable(playable: readonly Media[]): void {
    const before = this.currentMedia;
    const place = before
      ? { mediaId: before.id, currentMediaIndex: this.currentIndex }
      : this.passOver(playable, this.startingPlace);
    if (playable.length > 0) this.startingPlace = BEGINNING;
    const medias = this.withoutSuspect(playable);
    this.medias = withUnchanged(this.medias, medias);
    this.currentIndex = indexOf(place, medias);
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

  private passOver(medias: readonly Media[], place: PlaylistPlace): PlaylistPlace {
    const { skipped = 0 } = place;
    if (skipped === 0 || medias.length === 0) return place;
    const currentMediaIndex = (indexOf(place, medias) + skipped) % medias.length;
    this.suspectId = medias.at(currentMediaIndex - 1)?.id ?? null;
    this.suspicion.start();
    return { mediaId: medias[currentMediaIndex]?.id ?? null, currentMediaIndex };
  }

  private withoutSuspect(medias: readonly Media[]): readonly Media[] {
    if (!this.suspicion.isWithin(SUSPICION_MS)) return medias;
    const others = medias.filter(({ id }) => id !== this.suspectId);
    return others.length > 0 ? others : medias;
  }

  private tellCurrent(): void {
    this.callbacks.onMediaChanged?.(this.currentMedia, this.currentIndex);
  }
}

const indexOf = ({ mediaId, currentMediaIndex }: PlaylistPlace, medias: readonly Media[]): number =>
  resolveCurrentMediaIndex({ medias, previousIndex: currentMediaIndex, anchorId: mediaId });
