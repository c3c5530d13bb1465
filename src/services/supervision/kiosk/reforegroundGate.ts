const MIN_REFOREGROUND_INTERVAL_MS = 2_000;
const REFOREGROUND_WINDOW_MS = 10_000;
const MAX_REFOREGROUNDS_PER_WINDOW = 3;
const CIRCUIT_COOLDOWN_MS = 30_000;

export type ReforegroundVerdict =
  { allow: true } | { allow: false; reason: 'circuit_open' | 'rate_limited' | 'circuit_tripped' };

/** Keeps the player and whatever pushes it away from fighting over the screen. All times are in uptime. */
export class ReforegroundGate {
  lastAt = -Infinity;
  circuitOpenUntil = -Infinity;
  private recent: number[] = [];

  get windowCount(): number {
    return this.recent.length;
  }

  readonly evaluate = (now: number): ReforegroundVerdict => {
    if (now < this.circuitOpenUntil) return { allow: false, reason: 'circuit_open' };
    if (now - this.lastAt < MIN_REFOREGROUND_INTERVAL_MS) return { allow: false, reason: 'rate_limited' };
    this.recent = this.recent.filter((at) => now - at < REFOREGROUND_WINDOW_MS);
    if (this.recent.length < MAX_REFOREGROUNDS_PER_WINDOW) return { allow: true };
    this.circuitOpenUntil = now + CIRCUIT_COOLDOWN_MS;
    this.recent = [];
    return { allow: false, reason: 'circuit_tripped' };
  };

  record(now: number): void {
    this.lastAt = now;
    this.recent.push(now);
  }
}
