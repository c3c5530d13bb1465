/** A set of listeners, told in the order in which they joined. One that fails doesn't keep the others from hearing. */
export class Listeners<Arguments extends unknown[]> {
  private readonly listeners = new Set<(...args: Arguments) => void>();

  constructor(private readonly onFailure: (error: unknown) => void = () => undefined) {}

  /** Returns the way to leave. */
  add(listener: (...args: Arguments) => void): () => void {
    this.listeners.add(listener);
    return () => void this.listeners.delete(listener);
  }

  tell(...args: Arguments): void {
    for (const listener of [...this.listeners]) {
      try {
        listener(...args);
      } catch (error) {
        this.onFailure(error);
      }
    }
  }

  clear(): void {
    this.listeners.clear();
  }
}
