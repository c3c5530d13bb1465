import { errorText } from '../../lib/errorText';
import { Stopwatch, uptimeMs } from '../../lib/Stopwatch';
import { getLogger } from '../logging/getLogger';

const log = getLogger('media-refresh-gate');

/** For this long after a success, only a forced refresh runs. */
const COOLDOWN_MS = 5_000;
/** The age from which a running refresh counts as hung. */
const HARD_TIMEOUT_MS = 60_000;

interface MediaRefreshRequest {
  reason: string;
  forceImmediate?: boolean;
}

type MediaRefreshResult =
  | { status: 'executed'; durationMs: number }
  | { status: 'deduplicated' }
  | { status: 'throttled'; sinceLastMs: number; cooldownMs: number }
  | { status: 'failed'; error: Error };

interface Run {
  finished: Promise<void>;
  reason: string;
  /** In uptime. */
  startedAt: number;
}

/**
 * Lets one refresh of the playlist run at a time. Many parts of the player ask for one at nearly the same moment:
 * who comes while one runs waits for its end, and who comes shortly after it gets none.
 */
export class MediaRefreshGate {
  private inFlight: Run | null = null;
  private readonly sinceSuccess = new Stopwatch();

  isInFlight(): boolean {
    return this.inFlight !== null;
  }

  /** By the device's date; 0 before the first. */
  getLastSuccessAt(): number {
    return this.sinceSuccess.isRunning ? Date.now() - this.sinceSuccess.elapsedMs : 0;
  }

  /** A refresh that runs goes on, and counts no more. */
  reset(): void {
    this.inFlight = null;
    this.sinceSuccess.reset();
  }

  /** Never rejects. */
  async run(
    refresh: () => Promise<void>,
    { reason, forceImmediate = false }: MediaRefreshRequest,
  ): Promise<MediaRefreshResult> {
    const now = uptimeMs();
    const running = this.inFlight;
    if (running) {
      const run = { inFlightReason: running.reason, ageMs: now - running.startedAt, reason };
      if (run.ageMs <= HARD_TIMEOUT_MS) {
        log.debug('Refresh deduplicated — piggybacking on in-flight', run);
        await running.finished.catch(() => undefined);
        return { status: 'deduplicated' };
      }
      log.warn('Inflight refresh exceeded hard timeout — clearing', run);
      this.inFlight = null;
    }

    const { elapsedMs: sinceLastMs } = this.sinceSuccess;
    if (!forceImmediate && sinceLastMs < COOLDOWN_MS) {
      const pause = { sinceLastMs, cooldownMs: COOLDOWN_MS };
      log.debug('Refresh throttled (cooldown active)', { reason, ...pause });
      return { status: 'throttled', ...pause };
    }

    try {
      await this.start(refresh, reason);
      const durationMs = Math.round(uptimeMs() - now);
      log.info('Refresh executed', { reason, durationMs, forceImmediate });
      return { status: 'executed', durationMs };
    } catch (error) {
      log.warn('Refresh failed', { reason, error: errorText(error) });
      return { status: 'failed', error: error instanceof Error ? error : new Error(String(error)) };
    }
  }

  private async start(refresh: () => Promise<void>, reason: string): Promise<void> {
    const run: Run = { finished: refresh(), reason, startedAt: uptimeMs() };
    this.inFlight = run;
    try {
      await run.finished;
      this.sinceSuccess.start();
    } finally {
      // One that was given up must not end the one that has replaced it.
      if (this.inFlight === run) this.inFlight = null;
    }
  }
}

const shared = new MediaRefreshGate();

/** The one that all refreshes of this process pass. */
export const getMediaRefreshGate = (): MediaRefreshGate => shared;

export const runMediaRefresh: MediaRefreshGate['run'] = (refresh, request) =>
  getMediaRefreshGate().run(refresh, request);
