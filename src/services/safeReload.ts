/** The only way to restart the application. */
import { errorText } from '../lib/errorText';
import { guardedSync } from '../lib/guarded';
import { inTime } from '../lib/inTime';
import { Listeners } from '../lib/Listeners';
import { Stopwatch } from '../lib/Stopwatch';
import { device, type SteadyTimers, type Updater } from '../platform';
import { getLogger } from './logging/getLogger';
import { logCustomEvent } from './observabilityLogger';
import { GatheredWrites } from './persistence/GatheredWrites';
import {
  evaluateReloadHistory,
  MAX_RELOADS,
  RELOAD_WINDOW_MS,
  type ReloadEvent,
  ReloadHistory,
} from './restart/ReloadHistory';
import { isForeground } from './supervision/appLifecycle';

/** @public For whoever judges the restarts of a screen. */
export { evaluateReloadHistory, RELOAD_HISTORY_KEY, type ReloadEvent } from './restart/ReloadHistory';

const log = getLogger('safe-reload');

const MIN_INTERVAL_MS = 60_000;
/** The platform's call can come back without having restarted anything. */
const RESTART_LIMIT_MS = 15_000;
/** A store that doesn't answer must not keep a screen dark that is at rest for this restart. */
const LAST_WRITES_LIMIT_MS = 10_000;

/** Told while there is still time to finish something, just before the logic restarts. */
export const beforeReload = new Listeners<[]>((error) =>
  log.warn('Falha ao concluir trabalho antes do reload', { error: errorText(error) }),
);

/** The logic runs on, and whoever asked has to go on with it. */
export type ReloadRefusal = 'covered' | 'coalesced' | 'circuit_open';

export class SafeReload {
  private running: Promise<ReloadRefusal> | null = null;
  private readonly sinceLast = new Stopwatch();

  constructor(
    private readonly history: ReloadHistory,
    private readonly updater: Pick<Updater, 'reload'> = device.updater,
    private readonly writes = GatheredWrites.of(device.storage),
    private readonly timers: SteadyTimers = device.timers,
    private readonly isInFront = isForeground,
  ) {}

  /**
   * Settles only when the logic was not restarted: with the refusal, or by rejecting when the restart has failed.
   * Whoever asks while a reload is under way shares its outcome.
   */
  readonly run = (
    reason: string,
    source: string,
    { force = false }: { force?: boolean } = {},
  ): Promise<ReloadRefusal> => {
    if (this.running) {
      log.warn('safeReload ignorado - reload já em andamento', { reason, source });
      return this.running;
    }
    const running = this.reload(reason, source, force).finally(() => {
      this.running = null;
    });
    this.running = running;
    return running;
  };

  private async reload(reason: string, source: string, force: boolean): Promise<ReloadRefusal> {
    if (!this.isInFront()) return refuseCovered(reason, source);
    const ts = Date.now();
    const refusal = force ? null : await this.refusal(reason, source, ts);
    if (refusal) return refusal;

    this.sinceLast.start();
    log.warn('safeReload: reiniciando a lógica do app', { reason, source, ts, force });
    beforeReload.tell();
    // The player may lie behind something else, where only this clock runs.
    await inTime(
      this.writeLast({ reason, source, ts }, force),
      LAST_WRITES_LIMIT_MS,
      undefined,
      undefined,
      (ms, ring) => this.timers.after(ms, ring),
    );
    try {
      // Again: somebody may have opened something else while that was written.
      if (!this.isInFront()) return refuseCovered(reason, source);
      await this.updater.reload();
      // The next try must not wait for the return of a player that was covered just now.
      await new Promise<void>((resolve) => void this.timers.after(RESTART_LIMIT_MS, resolve));
      throw new Error('O reload retornou sem reiniciar o app');
    } catch (error) {
      log.error('safeReload: falha ao reiniciar a lógica do app', {
        reason,
        source,
        error: errorText(error),
      });
      throw error;
    } finally {
      // The logic runs on, and the next start would take a crash for this restart.
      void this.history.clearEvent();
    }
  }

  private async writeLast(event: ReloadEvent, force: boolean): Promise<void> {
    const { reason, source, ts } = event;
    if (!force) await this.history.append(ts);
    await this.history.saveEvent(event);
    report('app_reload_requested', { reason, source }, 'warn');
    // Reports that were still gathered for the disk, the last showing's and this one's included.
    await this.writes.writeNow();
  }

  private async refusal(reason: string, source: string, now: number): Promise<ReloadRefusal | null> {
    if (this.sinceLast.isWithin(MIN_INTERVAL_MS)) {
      log.warn('safeReload coalescido (anti-loop de reload)', {
        reason,
        source,
        msSinceLastReload: this.sinceLast.elapsedMs,
        minIntervalMs: MIN_INTERVAL_MS,
      });
      return 'coalesced';
    }
    const { allow, recentCount } = evaluateReloadHistory(await this.history.read(), now);
    if (allow) return null;
    log.error('safeReload SUPRIMIDO pelo circuit-breaker persistente (crash-loop guard)', {
      reason,
      source,
      recentReloads: recentCount,
      windowMs: RELOAD_WINDOW_MS,
      maxReloads: MAX_RELOADS,
      note: 'App segue rodando (mesmo degradado) para não realimentar o loop de reload.',
    });
    report('app_reload_suppressed_circuit_open', { reason, source, recentReloads: recentCount }, 'error');
    return 'circuit_open';
  }
}

/** The system may start nothing from behind something else, and then nobody would bring the player back. */
function refuseCovered(reason: string, source: string): ReloadRefusal {
  log.warn('safeReload recusado - o player está atrás de outra tela', { reason, source });
  return 'covered';
}

function report(name: string, data: Record<string, unknown>, level: 'warn' | 'error'): void {
  guardedSync(log.debug, 'Evento de reload não registrado', () => logCustomEvent(name, data, level));
}

const history = new ReloadHistory();

export const safeReload = new SafeReload(history).run;

export const {
  read: readReloadHistory,
  clear: clearReloadHistory,
  readEvent: readLastReloadEvent,
  clearEvent: clearLastReloadEvent,
  clearOnStability: scheduleReloadHistoryClearOnStability,
} = history;
