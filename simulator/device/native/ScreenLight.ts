/** Whether the system keeps the screen lit for the player. */
export class ScreenLight {
  isKept = false;
  private readonly tags = new Set<string>();

  /** Like the toolkit's, it asks the system only for the first tag. */
  acquire(tag: string): void {
    if (this.tags.size === 0) this.isKept = true;
    this.tags.add(tag);
  }

  release(tag: string): void {
    this.tags.delete(tag);
    if (this.tags.size === 0) this.isKept = false;
  }

  /** The system forgets what it has promised, and the player's tags stay. */
  forget(): void {
    this.isKept = false;
  }
}
