/** The mains of a memory device. Once they are out nothing is stored any more and no call comes back. */
export class Power {
  private writesLeft = Infinity;
  private halvesTheLastWrite = false;
  private tellOutage: () => void = () => undefined;

  readonly outage = new Promise<void>((resolve) => {
    this.tellOutage = resolve;
  });

  get isOut(): boolean {
    return this.writesLeft < 0;
  }

  /** Lets this many writes through and goes out in the middle of the next one. */
  failAfter(writes: number, { halve = false } = {}): void {
    this.writesLeft = writes;
    this.halvesTheLastWrite = halve;
  }

  cut(): void {
    this.writesLeft = -1;
    this.tellOutage();
  }

  /** `half` is what a write leaves behind when the power goes while it runs; without it the write is atomic. */
  write(whole: () => void, half?: () => void): void {
    if (this.isOut) return;
    if (this.writesLeft > 0) {
      whole();
      this.writesLeft -= 1;
      return;
    }
    if (this.halvesTheLastWrite) half?.();
    this.cut();
  }
}
