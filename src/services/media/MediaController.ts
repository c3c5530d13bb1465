import { getLogger } from '../logging/getLogger';
import type { Media } from './Media';
import { isMediaPlayable } from './playability';

const log = getLogger('media-controller');

/** How the controller tells its owner what it plays. */
export interface MediaControllerCallbacks {
  onRawMediasUpdated(medias: readonly Media[]): void;
  onMediasUpdated(medias: readonly Media[]): void;
  /** Also when the same item is to start again. */
  onMediaChanged(media: Media | null, index: number): void;
  onDownloadsCompleted(medias: readonly Media[]): void;
}

/** Turns the server's playlist into the one that is played, and moves through it. Nothing is downloaded for it yet. */
export class MediaController {
  private medias: readonly Media[] = [];
  private currentIndex = 0;
  private isDisposed = false;

  constructor(private readonly callbacks: MediaControllerCallbacks) {}

  async setMedias(medias: readonly Media[]): Promise<void> {
    if (this.isDisposed) return;
    const before = this.medias;
    const shownId = before[this.currentIndex]?.id;
    this.medias = medias.filter(isMediaPlayable);
    const shownAt = this.medias.findIndex(({ id }) => id === shownId);
    const last = Math.max(this.medias.length - 1, 0);
    this.currentIndex = shownAt >= 0 ? shownAt : Math.min(this.currentIndex, last);
    log.info('Mídias atualizadas', { received: medias.length, playable: this.medias.length });

    this.callbacks.onRawMediasUpdated(medias);
    this.callbacks.onMediasUpdated(this.medias);
    if (before.length > 0 && this.medias.length === 0) this.callbacks.onMediaChanged(null, 0);
  }

  getMedias(): Media[] {
    return [...this.medias];
  }

  async nextMedia(): Promise<void> {
    this.step(1);
  }

  async previousMedia(): Promise<void> {
    this.step(-1);
  }

  async goToMedia(index: number): Promise<void> {
    if (index !== this.currentIndex) this.show(index);
  }

  /** True when it moved to another item whose file is on the device. */
  skipToNextCached(): boolean {
    const { currentIndex, medias } = this;
    const following = [...medias.slice(currentIndex + 1), ...medias.slice(0, currentIndex)];
    const next = following.find(({ isDownloaded, localPath }) => isDownloaded && localPath);
    if (!next) return false;
    this.show(medias.indexOf(next));
    return true;
  }

  /** From now on it tells nobody anything. */
  dispose(): void {
    this.isDisposed = true;
    this.medias = [];
  }

  /** Around the end; a playlist of one item starts it again. */
  private step(by: 1 | -1): void {
    const { length } = this.medias;
    if (length > 0) this.show((this.currentIndex + by + length) % length);
  }

  private show(index: number): void {
    const media = this.medias[index];
    if (!media) return;
    this.currentIndex = index;
    this.callbacks.onMediaChanged(media, index);
  }
}
