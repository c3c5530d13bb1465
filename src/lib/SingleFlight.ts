/** One running operation, shared by everybody who asks for it while it runs. */
export class SingleFlight<T> {
  private running: Promise<T> | null = null;

  get isRunning(): boolean {
    return this.running !== null;
  }

  run(start: () => Promise<T>): Promise<T> {
    if (this.running) return this.running;
    const flight = start().finally(() => {
      if (this.running === flight) this.running = null;
    });
    this.running = flight;
    return flight;
  }

  /** The next caller starts anew; those who already wait still get their answer. */
  forget(): void {
    this.running = null;
  }
}
