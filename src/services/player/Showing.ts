import type { Media } from '../media/Media';

export interface ShowingEvents {
  /** `forceRefresh` for another round of the item that is on the screen already. */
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
  private currentNumber: number | null = null;
  private isOver = false;

  constructor(private readonly events: ShowingEvents) {}

  get media(): Media | null {
    return this.current;
  }

  /** Tells showings apart, also two of the same item. Null before the first. */
  get number(): number | null {
    return this.currentNumber;
  }

  get hasEnded(): boolean {
    return this.isOver;
  }

  /** Another number begins another showing; the same one brings what is known of its item by now. */
  show(number: number, media: Media | null): void {
    this.current = media;
    if (number === this.currentNumber) return;
    this.currentNumber = number;
    this.isOver = false;
  }

  start(options?: { forceRefresh?: boolean }): void {
    if (!this.isOver) this.events.onStart(options);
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
    const { number } = this;
    return () => number === this.number && !this.isOver;
  }
}
