const LATENCY_MS = 5;

/**
 * The television's own thread: what the logic asks of a player is done there a moment later, one thing after the other,
 * also while the logic's timers stand still.
 */
export class MainThread {
  /** For how long each thing takes. */
  latencyMs = LATENCY_MS;
  private readonly tasks: (() => void)[] = [];
  // Those of the moment at which the television is made, which nothing holds up.
  private readonly timers = { setTimeout: globalThis.setTimeout, clearTimeout: globalThis.clearTimeout };

  post(task: () => void): void {
    this.tasks.push(task);
    this.after(this.latencyMs, () => {
      while (this.tasks.includes(task)) this.tasks.shift()?.();
    });
  }

  /** The logic stands still until everything is done that it has asked for. */
  await(): void {
    for (const task of this.tasks.splice(0)) task();
  }

  /** Returns the way to stop. */
  after(ms: number, ring: () => void): () => void {
    const timer = this.timers.setTimeout(ring, ms);
    return () => this.timers.clearTimeout(timer);
  }
}
