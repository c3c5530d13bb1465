import type { Media } from '../media/Media';

export interface ShowingEvents {
  /** `forceRefresh` for another showing of the item that is on the screen already. */
  onStart(options?: { forceRefresh?: boolean }): void;
  onEnd(media: Media | null): void;
  onError(reason: string): void;
}

/**
 * One item on the screen, from its first picture to its end. The players, their timers and their repairs share it, so
 * that it ends once, whoever notices, and so that what belongs to an earlier item touches nothing.
 */
export class Showing {
  private current: Media | null = null;
  private key = '';
  private session = 0;
  private isOver = false;

  constructor(private readonly events: ShowingEvents) {}

  get media(): Media | null {
    return this.current;
  }

  get hasEnded(): boolean {
    return this.isOver;
  }

  /** Another key begins another showing; the same one brings what is known of its item by now. */
  show(key: string, media: Media | null): void {
    this.current = media;
    if (key === this.key) return;
    this.key = key;
    this.session += 1;
    this.isOver = false;
  }

  start(options?: { forceRefresh?: boolean }): void {
    this.events.onStart(options);
  }

  end(): void {
    if (this.isOver) return;
    this.isOver = true;
    this.events.onEnd(this.current);
  }

  /** An item that fails ends, once, however many errors follow. */
  fail(reason: string): void {
    this.events.onError(reason);
    this.end();
  }

  /** Tells later whether this showing still goes on. */
  follow(): () => boolean {
    const { session } = this;
    return () => session === this.session && !this.isOver;
  }
}
