import { guarded } from '../../lib/guarded';
import { uptimeMs } from '../../lib/Stopwatch';
import { getLogger } from '../logging/getLogger';

const log = getLogger('ws');

export type TimerType = 'timeout' | 'interval';

export interface ActiveTimer {
  name: string;
  type: TimerType;
  /** Milliseconds since it was armed. */
  age: number;
  duration: number;
}

interface TimerEntry {
  id: ReturnType<typeof setTimeout>;
  type: TimerType;
  /** In uptime. */
  createdAt: number;
  callback: () => void;
  duration: number;
}

/** Keeps its owner's timers by name, so that each can be replaced or cancelled, and all of them stopped at once. */
export class TimerManager {
  private readonly timers = new Map<string, TimerEntry>();

  constructor(private readonly context = 'TimerManager') {}

  get size(): number {
    return this.timers.size;
  }

  /** Takes the place of a timer of the same name. */
  set(name: string, callback: () => unknown, duration: number, type: TimerType): void {
    this.clear(name);
    this.arm(name, { type, duration, callback: () => this.fire(name, callback) });
    log.debug(`Timer set: ${name}`, { context: this.context, type, duration, count: this.size });
  }

  clear(name: string): boolean {
    const entry = this.timers.get(name);
    if (!entry) return false;
    stop(entry);
    this.timers.delete(name);
    log.debug(`Timer cleared: ${name}`, { context: this.context });
    return true;
  }

  clearAll(): void {
    if (this.size === 0) return;
    const names = [...this.timers.keys()];
    this.timers.forEach(stop);
    this.timers.clear();
    log.info('All timers cleared', { context: this.context, count: names.length, names });
  }

  isActive(name: string): boolean {
    return this.timers.has(name);
  }

  getActiveTimers(): ActiveTimer[] {
    const now = uptimeMs();
    return Array.from(this.timers, ([name, { type, createdAt, duration }]) => ({
      name,
      type,
      age: now - createdAt,
      duration,
    }));
  }

  /** Starts the timer's full duration anew. */
  restart(name: string): boolean {
    const entry = this.timers.get(name);
    if (!entry) return false;
    stop(entry);
    this.arm(name, entry);
    log.debug(`Timer restarted: ${name}`, { context: this.context });
    return true;
  }

  /** Returns the names to hand to `resumeIntervals`. */
  pauseIntervals(): string[] {
    const names: string[] = [];
    for (const [name, entry] of this.timers) {
      if (entry.type === 'timeout') continue;
      stop(entry);
      names.push(name);
    }
    log.info('Intervals paused', { context: this.context, count: names.length, names });
    return names;
  }

  /** Skips what was cleared in the meantime. */
  resumeIntervals(names: readonly string[]): void {
    const resumed = names.filter((name) => {
      const entry = this.timers.get(name);
      if (!entry || entry.type === 'timeout') return false;
      stop(entry);
      this.arm(name, entry);
      return true;
    });
    log.info('Intervals resumed', { context: this.context, count: resumed.length, names: resumed });
  }

  private arm(name: string, { type, duration, callback }: Omit<TimerEntry, 'id' | 'createdAt'>): void {
    const id = type === 'timeout' ? setTimeout(callback, duration) : setInterval(callback, duration);
    this.timers.set(name, { id, type, createdAt: uptimeMs(), callback, duration });
  }

  private fire(name: string, callback: () => unknown): void {
    const fired = this.timers.get(name);
    void guarded(log.error, `Timer callback error: ${name}`, callback);
    // The callback may have armed its own name again: that timer stays.
    if (fired?.type === 'timeout' && this.timers.get(name) === fired) this.timers.delete(name);
  }
}

function stop({ id, type }: TimerEntry): void {
  if (type === 'timeout') clearTimeout(id);
  else clearInterval(id);
}

/** @public For timers that outlive a connection. Whoever sets one stops it. */
export const webSocketTimerManager = new TimerManager('WebSocket');
