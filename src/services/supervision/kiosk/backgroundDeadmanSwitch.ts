/** Tells of a player that has stayed behind something else for too long. Whoever brings it back goes on trying. */
import { guarded } from '../../../lib/guarded';
import { uptimeMs } from '../../../lib/Stopwatch';
import { device } from '../../../platform';
import { isMaintenanceModeActive, subscribeMaintenanceChange } from '../../deviceControl/maintenanceMode';
import { getLogger } from '../../logging/getLogger';
import { type AppLifecycleEvent, isExpectedBackground, subscribeAppLifecycle } from '../appLifecycle';
import { resilienceSupervisor } from '../ResilienceSupervisor';

const log = getLogger('bg-deadman-switch');

export const BACKGROUND_DEADMAN_MS = 600_000;

const WAKING_MS = 5_000;

interface DeadmanOptions {
  thresholdMs?: number;
  recover?: () => unknown;
  subscribe?: typeof subscribeAppLifecycle;
}

/** A return never restarts anything. */
export function evaluateDeadmanOnForeground(
  backgroundDurationMs: number,
  thresholdMs = BACKGROUND_DEADMAN_MS,
) {
  return { shouldReload: false, wasStuck: backgroundDurationMs >= thresholdMs };
}

class BackgroundDeadmanSwitch {
  /** Nobody has a reason for it. */
  private isAway = false;
  private disarm: (() => void) | null = null;

  constructor(private readonly options: Required<DeadmanOptions>) {}

  start(): () => void {
    const { thresholdMs, subscribe } = this.options;
    log.info('Background deadman switch ativado', { thresholdMs });
    const leaveLifecycle = subscribe((event) => this.follow(event));
    const leaveMaintenance = subscribeMaintenanceChange(() => {
      if (this.isAway && !isMaintenanceModeActive()) this.arm();
    });
    return () => {
      leaveLifecycle();
      leaveMaintenance();
      this.disarm?.();
      log.debug('Background deadman switch desativado');
    };
  }

  private follow({ phase, isExpected, backgroundDurationMs }: AppLifecycleEvent): void {
    if (phase === 'sustained-background' && !isExpected) {
      this.isAway = true;
      if (!this.disarm) this.arm();
    }
    if (phase !== 'foreground') return;
    this.isAway = false;
    this.disarm?.();
    this.disarm = null;
    const { thresholdMs } = this.options;
    if (!evaluateDeadmanOnForeground(backgroundDurationMs, thresholdMs).wasStuck) return;
    log.warn('DEADMAN: totem retornou após background prolongado (recuperou sem reload)', {
      backgroundDurationMs,
      thresholdMs,
    });
  }

  private arm(afterMs = this.options.thresholdMs): void {
    this.disarm?.();
    const dueAt = uptimeMs() + afterMs;
    this.disarm = device.timers.after(afterMs, () => {
      // The system had frozen the player, and may have woken it just now to bring it back.
      if (uptimeMs() - dueAt > WAKING_MS) this.arm(WAKING_MS);
      else this.fire();
    });
  }

  private fire(): void {
    this.disarm = null;
    const { thresholdMs, recover } = this.options;
    if (isMaintenanceModeActive()) {
      log.info('DEADMAN: background prolongado IGNORADO — modo manutenção ativo (suporte)', { thresholdMs });
      return;
    }
    // Somebody may be reading a question of the system. The lifecycle tells when that ends, which arms this anew.
    if (isExpectedBackground()) return;
    log.error('DEADMAN: totem preso em background além do threshold — acionando recuperação', {
      thresholdMs,
    });
    void guarded(log.error, 'DEADMAN: recuperação falhou', recover);
  }
}

/** Returns the stop. */
export function startBackgroundDeadmanSwitch({
  thresholdMs = BACKGROUND_DEADMAN_MS,
  recover = () =>
    resilienceSupervisor.reportUnhealthy({
      kind: 'background_stuck',
      detail: `background > ${thresholdMs}ms`,
      fatal: true,
    }),
  subscribe = subscribeAppLifecycle,
}: DeadmanOptions = {}): () => void {
  return new BackgroundDeadmanSwitch({ thresholdMs, recover, subscribe }).start();
}
