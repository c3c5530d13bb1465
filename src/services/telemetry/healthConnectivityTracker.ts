import { uptimeMs } from '../../lib/Stopwatch';
import { getLogger } from '../logging/getLogger';
import { healthEventBatcher } from './healthEventBatcher';

const log = getLogger('health-connectivity');

export const INTERNET_DEBOUNCE_MS = 15_000;
export const SERVER_DEBOUNCE_MS = 20_000;
export const FLAP_WINDOW_MS = 120_000;
export const FLAP_THRESHOLD = 4;

/** One thing that can be lost. A loss counts once it has lasted. */
class Link {
  isUp = true;
  private lostAt = 0;
  private isReported = false;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly debounceMs: number) {}

  /** `report` gives false when the loss isn't worth telling after all. */
  lose(report: () => boolean): void {
    this.isUp = false;
    this.lostAt = uptimeMs();
    this.timer = setTimeout(() => {
      this.isReported = report();
    }, this.debounceMs);
  }

  /** For how long it was lost, and whether anybody was told. */
  regain(): { durationSec: number; wasReported: boolean; wasShort: boolean } {
    clearTimeout(this.timer);
    const durationMs = uptimeMs() - this.lostAt;
    const wasReported = this.isReported;
    this.isUp = true;
    this.isReported = false;
    return {
      durationSec: Math.floor(durationMs / 1000),
      wasReported,
      wasShort: durationMs < this.debounceMs,
    };
  }
}

/** Reports when a shop loses its internet or the server, and for how long. Short losses are nobody's business. */
export class HealthConnectivityTracker {
  private readonly internet = new Link(INTERNET_DEBOUNCE_MS);
  private readonly server = new Link(SERVER_DEBOUNCE_MS);
  private flaps: number[] = [];

  constructor(private readonly reports: Pick<typeof healthEventBatcher, 'enqueue'> = healthEventBatcher) {}

  setInternetReachable(isReachable: boolean): void {
    if (isReachable === this.internet.isUp) return;
    if (!isReachable) {
      this.internet.lose(() => {
        log.warn('Internet caiu (telemetria de saúde)');
        this.reports.enqueue({ eventType: 'internet_down' });
        return true;
      });
      return;
    }
    const { durationSec, wasReported } = this.internet.regain();
    if (!wasReported) return;
    log.info('Internet voltou (telemetria de saúde)', { durationSec });
    this.reports.enqueue({ eventType: 'internet_up', durationSec });
  }

  setServerConnected(isConnected: boolean): void {
    if (isConnected === this.server.isUp) return;
    if (!isConnected) {
      this.server.lose(() => {
        // Without internet the server is gone too, and that is told already.
        if (!this.internet.isUp) return false;
        log.warn('Servidor desconectado COM internet (telemetria)');
        this.reports.enqueue({ eventType: 'server_disconnected', detail: 'internet_up' });
        return true;
      });
      return;
    }
    const { durationSec, wasReported, wasShort } = this.server.regain();
    if (!this.internet.isUp) return;
    if (wasReported) {
      log.info('Servidor reconectado (telemetria)', { durationSec });
      this.reports.enqueue({ eventType: 'server_reconnected', durationSec });
    } else if (wasShort) this.recordServerFlap();
  }

  private recordServerFlap(): void {
    const now = uptimeMs();
    const isKnown = this.flaps.length >= FLAP_THRESHOLD;
    this.flaps = [...this.flaps, now].filter((at) => now - at <= FLAP_WINDOW_MS);
    const flaps = this.flaps.length;
    if (isKnown || flaps < FLAP_THRESHOLD) return;
    const windowSec = FLAP_WINDOW_MS / 1000;
    log.warn('Servidor em FLAPPING (reconexões rápidas repetidas)', { flaps, windowSec });
    this.reports.enqueue({ eventType: 'server_disconnected', detail: `flapping:${flaps}/${windowSec}s` });
  }
}

export const healthConnectivityTracker = new HealthConnectivityTracker();
