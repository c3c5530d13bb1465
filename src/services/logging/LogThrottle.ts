import { uptimeMs } from '../../lib/Stopwatch';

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

const WINDOW_MS = 10_000;

const uptime = { now: uptimeMs };

/**
 * Lets a repeated line through once per window. A window is fixed from its first line on, so that a line repeated
 * without pause still shows up regularly.
 */
export class LogThrottle {
  /** In the order in which they opened. */
  private readonly windows = new Map<string, Window>();

  constructor(
    private readonly windowMs = WINDOW_MS,
    private readonly clock = uptime,
  ) {}

  record(key: string): { emit: boolean; flushes: ThrottleFlush[] } {
    const now = this.clock.now();
    const flushes = this.close(now - this.windowMs, now);
    const open = this.windows.get(key);
    if (open) open.count += 1;
    else this.windows.set(key, { firstAt: now, count: 1 });
    return { emit: !open, flushes };
  }

  /** Closes every window, whatever its age. */
  flushAll(): ThrottleFlush[] {
    const now = this.clock.now();
    return this.close(now, now);
  }

  reset(): void {
    this.windows.clear();
  }

  private close(openedUntil: number, now: number): ThrottleFlush[] {
    const flushes: ThrottleFlush[] = [];
    for (const [key, { firstAt, count }] of this.windows) {
      if (firstAt > openedUntil) break;
      this.windows.delete(key);
      if (count > 1) flushes.push({ key, suppressed: count - 1, windowMs: now - firstAt });
    }
    return flushes;
  }
}
