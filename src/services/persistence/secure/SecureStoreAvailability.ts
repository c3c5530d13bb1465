/*
 * Decides whether callers may use the secure store at the moment. The device's answer is kept
 * after the first question, until a recorded failure discards it and starts a pause. Callers must
 * report their outcomes here, since this class sees nothing of their reads and writes.
 */
import { computeBackoffDelay } from '../../../lib/computeBackoffDelay';
import { errorText } from '../../../lib/errorText';
import { SingleFlight } from '../../../lib/SingleFlight';
import { Stopwatch } from '../../../lib/Stopwatch';
import type { SecureStore } from '../../../platform';
import type { TaggedLogger } from '../../logging/getLogger';

export const FAILURE_BASE_COOLDOWN_MS = 10_000;
export const FAILURE_MAX_COOLDOWN_MS = 30 * 60_000;

/** Whether the secure store may be used now: a failing one rests for a while, longer after each failure. */
export class SecureStoreAvailability {
  private readonly probe = new SingleFlight<boolean>();
  /** Null until the device was asked. */
  private secureStoreAvailable: boolean | null = null;
  private readonly sinceFailure = new Stopwatch();
  private pauseMs = 0;
  private consecutiveSecureStoreFailures = 0;

  constructor(
    private readonly secureStore: SecureStore,
    private readonly log: TaggedLogger,
  ) {}

  get isCoolingDown(): boolean {
    return this.sinceFailure.isWithin(this.pauseMs);
  }

  async isSecureStoreAvailable(): Promise<boolean> {
    if (this.isCoolingDown) return false;
    // Callers that arrive before the answer is known share one question to the device.
    return this.secureStoreAvailable ?? this.probe.run(() => this.ask());
  }

  recordSecureStoreFailure(error: unknown): void {
    this.consecutiveSecureStoreFailures += 1;
    // Failures in a row give 10, 20, 40 s and so on, up to 30 minutes.
    this.pauseMs = computeBackoffDelay({
      attempt: this.consecutiveSecureStoreFailures,
      baseMs: FAILURE_BASE_COOLDOWN_MS,
      maxMs: FAILURE_MAX_COOLDOWN_MS,
    });
    this.sinceFailure.start();
    // Makes the first caller after the pause ask the device again.
    this.secureStoreAvailable = null;
    // Only the first failure of a row is logged, so a broken store doesn't flood the log.
    if (this.consecutiveSecureStoreFailures === 1) {
      this.log.debug('SecureStore falhou - usando fallback', {
        pauseMs: this.pauseMs,
        error: errorText(error),
      });
    }
  }

  recordSecureStoreSuccess(): void {
    // Resets the length of the next pause; one already running goes on.
    this.consecutiveSecureStoreFailures = 0;
  }

  private async ask(): Promise<boolean> {
    try {
      this.secureStoreAvailable = await this.secureStore.isAvailable();
      this.log.debug('SecureStore disponibilidade detectada', { available: this.secureStoreAvailable });
    } catch (error) {
      this.secureStoreAvailable = false;
      this.log.warn('Erro ao verificar SecureStore - usando fallback', { error: errorText(error) });
    }
    return this.secureStoreAvailable;
  }
}
