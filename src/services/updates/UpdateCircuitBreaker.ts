import * as v from 'valibot';

import { guarded } from '../../lib/guarded';
import { device, type KeyValueStore } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { safeJsonParse } from '../persistence/safeJsonParse';
import { DEVICE_KEYS } from '../persistence/storedKeys';

const log = getLogger('update-circuit-breaker');

const STORAGE_KEY = DEVICE_KEYS.UPDATE_CIRCUIT_BREAKER;

const Time = v.number();
const Count = v.pipe(v.number(), v.integer(), v.minValue(0));

/** Times are milliseconds since the epoch, since they must outlive a restart; 0 is never. */
const CircuitBreakerState = v.object({
  state: v.picklist(['CLOSED', 'OPEN', 'HALF_OPEN']),
  failureCount: Count,
  lastFailureTime: Time,
  lastSuccessTime: Time,
  nextAttemptTime: Time,
  totalAttempts: Count,
  consecutiveFailures: Count,
});
type CircuitBreakerState = v.InferOutput<typeof CircuitBreakerState>;

const DEFAULTS = {
  failureThreshold: 3,
  recoveryTimeoutMs: 300_000,
  maxConsecutiveFailures: 5,
};

export interface CircuitBreakerVerdict {
  allowed: boolean;
  reason?: string;
  waitTime?: number;
}

export interface CircuitBreakerStatus {
  state: CircuitBreakerState['state'];
  failureCount: number;
  consecutiveFailures: number;
  canExecute: boolean;
  nextAttemptTime?: number;
  waitTime?: number;
  isHealthy: boolean;
}

/** Refuses to apply updates for a while after several have failed, also when each failure ended in a restart. */
export class UpdateCircuitBreaker {
  private static instance: UpdateCircuitBreaker | null = null;

  private readonly config;
  private state: CircuitBreakerState = closed();
  private loading: Promise<void> | null = null;

  constructor(
    config: Partial<typeof DEFAULTS> = {},
    private readonly storage: KeyValueStore = device.storage,
  ) {
    this.config = { ...DEFAULTS, ...config };
  }

  /** The one of this process. Only who comes first can configure it. */
  static getInstance(config?: Partial<typeof DEFAULTS>): UpdateCircuitBreaker {
    this.instance ??= new UpdateCircuitBreaker(config);
    return this.instance;
  }

  /** What is stored stays: the next one goes on with it. */
  static destroyInstance(): void {
    if (this.instance) log.info('Destroying singleton instance for OTA');
    this.instance = null;
  }

  static prepareForOTAReload(): void {
    this.destroyInstance();
  }

  async canExecute(): Promise<CircuitBreakerVerdict> {
    await this.load();
    const { state, failureCount, lastFailureTime, consecutiveFailures } = this.state;
    const { recoveryTimeoutMs, maxConsecutiveFailures } = this.config;
    if (consecutiveFailures >= maxConsecutiveFailures) {
      const waitTime = remaining(lastFailureTime, 2 * recoveryTimeoutMs);
      if (waitTime > 0) {
        log.warn('Too many consecutive failures - extended wait', {
          consecutiveFailures,
          waitTimeMs: waitTime,
          waitTimeMinutes: inMinutes(waitTime),
        });
        const reason = `Too many consecutive failures (${consecutiveFailures}). Extended cooling down.`;
        return { allowed: false, reason, waitTime };
      }
      await this.reset();
      return { allowed: true };
    }
    if (state === 'OPEN') {
      const waitTime = remaining(lastFailureTime, recoveryTimeoutMs);
      if (waitTime > 0) {
        const reason = `Circuit breaker is OPEN. Cooling down after ${failureCount} failures.`;
        return { allowed: false, reason, waitTime };
      }
      await this.transitionToHalfOpen();
    }
    return { allowed: true };
  }

  /** Lets the next attempt through, however many have failed. */
  async forceExecute(): Promise<void> {
    await this.load();
    const { state: currentState, failureCount } = this.state;
    log.warn('Forcing execution despite circuit breaker state', { currentState, failureCount });
    if (currentState === 'OPEN') await this.transitionToHalfOpen();
  }

  /** As far as is known by now: the stored state is read by the first attempt. */
  getStatus(): CircuitBreakerStatus {
    const { state, failureCount, consecutiveFailures, nextAttemptTime } = this.state;
    const { recoveryTimeoutMs, maxConsecutiveFailures } = this.config;
    const waitTime = state === 'OPEN' ? remaining(this.state.lastFailureTime, recoveryTimeoutMs) : 0;
    return {
      state,
      failureCount,
      consecutiveFailures,
      canExecute: waitTime === 0,
      ...(nextAttemptTime > 0 && { nextAttemptTime }),
      ...(waitTime > 0 && { waitTime }),
      isHealthy: state !== 'OPEN' && consecutiveFailures < maxConsecutiveFailures,
    };
  }

  getMetrics() {
    const { state, failureCount, consecutiveFailures } = this.state;
    const healthScore = Math.max(0, 100 - 20 * consecutiveFailures - 10 * failureCount);
    const recommendations = [
      consecutiveFailures >= 3 && 'Consider checking network connectivity and server status',
      state === 'OPEN' && 'Circuit breaker is protecting the system from repeated failures',
      healthScore < 50 && 'System health is degraded - investigate update infrastructure',
    ].filter((text) => text !== false);
    return { state: { ...this.state }, config: { ...this.config }, healthScore, recommendations };
  }

  async onSuccess(): Promise<void> {
    await this.load();
    const { state: previousState, failureCount } = this.state;
    log.info('Operation successful', { previousState, failureCount });
    if (previousState !== 'CLOSED') log.info('Transitioning to CLOSED after success');
    await this.change(closed());
  }

  async onFailure(error: string): Promise<void> {
    await this.load();
    const { failureThreshold, recoveryTimeoutMs } = this.config;
    const now = Date.now();
    const currentState = this.state.state;
    const counts = {
      failureCount: this.state.failureCount + 1,
      consecutiveFailures: this.state.consecutiveFailures + 1,
      totalAttempts: this.state.totalAttempts + 1,
    };
    log.error('Operation failed', { ...counts, currentState, error });
    const isOpen = currentState !== 'CLOSED' || counts.failureCount >= failureThreshold;
    const nextAttemptTime = isOpen ? now + recoveryTimeoutMs : 0;
    if (isOpen && currentState !== 'OPEN') {
      log.warn('Circuit breaker OPEN', {
        ...counts,
        nextAttemptTime: new Date(nextAttemptTime).toISOString(),
        cooldownMinutes: inMinutes(recoveryTimeoutMs),
      });
    }
    const state = isOpen ? 'OPEN' : 'CLOSED';
    await this.change({ ...counts, state, lastFailureTime: now, nextAttemptTime });
  }

  async reset(): Promise<void> {
    log.info('Resetting circuit breaker');
    await this.change(closed());
  }

  async clearStorage(): Promise<void> {
    await guarded(log.error, 'Failed to clear storage', async () => {
      await this.storage.remove(STORAGE_KEY);
      log.info('Storage cleared');
    });
  }

  private async transitionToHalfOpen(): Promise<void> {
    const { failureCount, consecutiveFailures } = this.state;
    log.info('Circuit breaker HALF_OPEN', { failureCount, consecutiveFailures });
    await this.change({ state: 'HALF_OPEN', totalAttempts: 0 });
  }

  private load(): Promise<void> {
    this.loading ??= this.read();
    return this.loading;
  }

  private async read(): Promise<void> {
    await guarded(log.error, 'Failed to initialize from storage', async () => {
      const text = await this.storage.get(STORAGE_KEY);
      if (text === null) return log.info('No previous state found, starting fresh');
      this.state = safeJsonParse(text, this.state, CircuitBreakerState);
      const { state, failureCount, consecutiveFailures, lastFailureTime } = this.state;
      log.info('State loaded from storage', {
        state,
        failureCount,
        consecutiveFailures,
        lastFailureTime: new Date(lastFailureTime).toISOString(),
      });
    });
  }

  private async change(change: Partial<CircuitBreakerState>): Promise<void> {
    this.state = { ...this.state, ...change };
    await guarded(log.error, 'Failed to save state', () =>
      this.storage.set(STORAGE_KEY, JSON.stringify(this.state)),
    );
  }
}

const closed = (): CircuitBreakerState => ({
  state: 'CLOSED',
  failureCount: 0,
  lastFailureTime: 0,
  lastSuccessTime: Date.now(),
  nextAttemptTime: 0,
  totalAttempts: 0,
  consecutiveFailures: 0,
});

const inMinutes = (ms: number): number => Math.ceil(ms / 60_000);

function remaining(since: number, spanMs: number): number {
  const elapsedMs = Date.now() - since;
  // A moment that lies ahead: the clock has been set back since, and would hold the updates until it has caught up.
  return elapsedMs < 0 ? 0 : Math.max(0, spanMs - elapsedMs);
}
