/** Told when a window closes over lines that it kept back. */
export interface ThrottleFlush {
  key: string;
  suppressed: number;
  windowMs: number;
}

interface Window {
  firstAt: number;
  count: number;
}

/**
 * Lets a repeated line through once per window. A window is fixed from its first line on, so that a line repeated
 * without pause still shows up regularly.
 */
export class LogThrottle {
  /** In the order in which they opened. */
  private readonly windows = new Map<string, Window>();

  constructor(
    private readonly windowMs = 10_000,
    private readonly clock: { now(): number } = Date,
  ) {}

  record(key: string): { emit: boolean; flushes: ThrottleFlush[] } {
    const now = this.clock.now();
    const flushes = this.closeExpired(now);
    const open = this.windows.get(key);
    if (open) {
      open.count += 1;
      return { emit: false, flushes };
    }
    this.windows.set(key, { firstAt: now, count: 1 });
    return { emit: true, flushes };
  }

  flushAll(): ThrottleFlush[] {
    const now = this.clock.now();
    const flushes: ThrottleFlush[] = [];
    for (const [key, window] of this.windows) collect(flushes, key, window, now);
    this.reset();
    return flushes;
  }

  reset(): void {
    this.windows.clear();
  }

  private closeExpired(now: number): ThrottleFlush[] {
    const flushes: ThrottleFlush[] = [];
    for (const [key, window] of this.windows) {
      const age = now - window.firstAt;
      // A negative age means that the device's clock was set back: the window would stay open for as long.
      if (age >= 0 && age < this.windowMs) break;
      this.windows.delete(key);
      collect(flushes, key, window, now);
    }
    return flushes;
  }
}

function collect(flushes: ThrottleFlush[], key: string, { firstAt, count }: Window, now: number): void {
  if (count > 1) flushes.push({ key, suppressed: count - 1, windowMs: now - firstAt });
}
