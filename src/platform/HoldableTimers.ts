type Timer = ReturnType<typeof setTimeout>;
type Run = (...args: unknown[]) => void;

/** One clock of a simulated television. While it is held, what falls due waits for the release. */
export class HoldableTimers {
  private isHeld = false;
  private readonly due = new Map<Timer, () => void>();
  private readonly own = {
    setTimeout: globalThis.setTimeout.bind(globalThis),
    setInterval: globalThis.setInterval.bind(globalThis),
    clearTimeout: globalThis.clearTimeout.bind(globalThis),
    clearInterval: globalThis.clearInterval.bind(globalThis),
  };

  readonly setTimeout = (run: Run, ms?: number, ...args: unknown[]): Timer => {
    const timer = this.own.setTimeout(() => this.fallDue(timer, () => run(...args)), ms);
    return timer;
  };

  readonly setInterval = (run: Run, ms?: number, ...args: unknown[]): Timer => {
    const timer = this.own.setInterval(() => this.fallDue(timer, () => run(...args)), ms);
    return timer;
  };

  readonly clearTimeout = (timer: Timer | undefined): void => {
    if (timer !== undefined) this.due.delete(timer);
    this.own.clearTimeout(timer);
  };

  readonly clearInterval = (timer: Timer | undefined): void => {
    if (timer !== undefined) this.due.delete(timer);
    this.own.clearInterval(timer);
  };

  hold(isHeld: boolean): void {
    this.isHeld = isHeld;
    if (isHeld) return;
    // Whoever hears of the release hears of it first, as on a television.
    for (const [timer, run] of this.due) {
      this.own.setTimeout(() => {
        if (!this.isHeld && this.due.delete(timer)) run();
      }, 0);
    }
  }

  /** Puts them in the place of the ordinary ones. Returns the way back. */
  install(): () => void {
    const { setTimeout, setInterval, clearTimeout, clearInterval } = globalThis;
    const before = { setTimeout, setInterval, clearTimeout, clearInterval };
    // A test's clock knows by its marks on them what it has put there.
    Object.assign(globalThis, {
      setTimeout: Object.assign(this.setTimeout, setTimeout),
      setInterval: Object.assign(this.setInterval, setInterval),
      clearTimeout: Object.assign(this.clearTimeout, clearTimeout),
      clearInterval: Object.assign(this.clearInterval, clearInterval),
    });
    return () => void Object.assign(globalThis, before);
  }

  private fallDue(timer: Timer, run: () => void): void {
    if (this.isHeld) this.due.set(timer, run);
    else run();
  }
}
