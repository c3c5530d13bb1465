import { SingleFlight } from '../../../lib/SingleFlight';
import type { TimerManager } from '../TimerManager';

/** Asks a question at once and then at an interval until it has an answer, for everybody who waits for it. */
export class SharedWait<T> {
  private readonly flight = new SingleFlight<T>();
  private endPause: (error: Error) => void = () => undefined;

  constructor(
    private readonly timers: TimerManager,
    private readonly name: string,
    private readonly intervalMs: number,
  ) {}

  /** `ask` gives undefined to be asked again, and throws to refuse. */
  run(ask: (waitedMs: number) => T | undefined): Promise<T> {
    return this.flight.run(async () => {
      for (let waitedMs = 0; ; waitedMs += this.intervalMs) {
        const answer = ask(waitedMs);
        if (answer !== undefined) return answer;
        await this.pause();
      }
    });
  }

  refuse(text: string): void {
    this.timers.clear(this.name);
    // Whoever asks right after this waits anew.
    this.flight.forget();
    this.endPause(new Error(text));
  }

  private pause(): Promise<void> {
    return new Promise((resolve, reject) => {
      this.endPause = reject;
      this.timers.set(this.name, resolve, this.intervalMs, 'timeout');
    });
  }
}
