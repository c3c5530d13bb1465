/** Runs something for as long as somebody holds it. */
export class HeldManager {
  private readonly holders = new Set<symbol>();

  constructor(
    private readonly start: () => void,
    private readonly stop: () => void,
  ) {}

  get isHeld(): boolean {
    return this.holders.size > 0;
  }

  /** Returns the release. */
  registerConsumer(): () => void {
    const holder = Symbol('holder');
    this.holders.add(holder);
    if (this.holders.size === 1) this.start();
    return () => {
      if (this.holders.delete(holder) && this.holders.size === 0) this.stop();
    };
  }

  /** Stops, whoever still holds it; their releases then do nothing. */
  stopForAll(): void {
    if (this.holders.size === 0) return;
    this.holders.clear();
    this.stop();
  }
}
