const SHORTEST_STEP_S = 0.05;

/** Tells a track that stands still from one that plays, by looking at its position now and then. */
export class ProgressWatch {
  /** One after the other, without anything heard between them. */
  consecutiveStalls = 0;
  private lastPosition: number | null = null;
  private flatChecks = 0;

  /** For another track. The stalls stay until something is heard. */
  reset(): void {
    this.lastPosition = null;
    this.flatChecks = 0;
  }

  isStalled(position: number, checksPerStall: number): boolean {
    if (this.lastPosition === null) {
      this.lastPosition = position;
      return false;
    }
    if (position > this.lastPosition + SHORTEST_STEP_S) {
      this.lastPosition = position;
      this.flatChecks = 0;
      this.consecutiveStalls = 0;
      return false;
    }
    this.flatChecks += 1;
    if (this.flatChecks < checksPerStall) return false;
    this.flatChecks = 0;
    this.consecutiveStalls += 1;
    return true;
  }
}
