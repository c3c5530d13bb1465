import { computeBackoffDelay } from '../../../lib/computeBackoffDelay';
import { guarded, guardedSync } from '../../../lib/guarded';
import { uptimeMs } from '../../../lib/Stopwatch';
import { type ApplicationStateName, device, type Device } from '../../../platform';
import { isMaintenanceModeActive, subscribeMaintenanceChange } from '../../deviceControl/maintenanceMode';
import { getLogger } from '../../logging/getLogger';
import { type AppLifecycleEvent, appLifecycle, type AppLifecycleManager } from '../appLifecycle';
import { ReforegroundGate } from './reforegroundGate';

const log = getLogger('kiosk-foreground-enforcer');

/** The player's return can push it away once more by itself. */
const SELF_INDUCED_SUPPRESSION_MS = 1_500;
const FIRST_PAUSE_MS = 5_000;
const LONGEST_PAUSE_MS = 300_000;

/**
 * Brings the player back when it was left and nobody had a reason to. The system may refuse that without a word, and a
 * television that wakes to its home screen doesn't report it: so it is tried until the player is back.
 */
export class KioskForegroundEnforcer {
  private readonly gate = new ReforegroundGate();
  private attempt = 0;
  private stopWaiting: (() => void) | null = null;

  constructor(
    private readonly platform: Pick<Device, 'intents' | 'build' | 'timers'> = device,
    private readonly lifecycle: AppLifecycleManager = appLifecycle,
  ) {}

  /** Returns the stop. */
  readonly start = (): (() => void) => {
    const leaveLifecycle = this.lifecycle.subscribe((event) => this.follow(event));
    const leaveMaintenance = subscribeMaintenanceChange(() => {
      if (!isMaintenanceModeActive()) this.insist();
    });
    log.info('Kiosk foreground enforcer ativado');
    return () => {
      leaveLifecycle();
      leaveMaintenance();
      this.rest();
      log.debug('Kiosk foreground enforcer desmontado');
    };
  };

  readonly evaluateReforeground = this.gate.evaluate;

  /** True when the system was asked to bring the player back. */
  readonly enforceForegroundIfUnexpected = async (state: ApplicationStateName): Promise<boolean> => {
    if (state !== 'background') return false;
    if (isMaintenanceModeActive()) {
      log.debug('Kiosk suspenso durante a manutenção — player não é trazido de volta');
      return false;
    }
    const isReturning = uptimeMs() - this.gate.lastAt < SELF_INDUCED_SUPPRESSION_MS;
    if (isReturning || this.lifecycle.isExpectedBackground()) {
      log.debug('Background esperado — player não é trazido de volta');
      return false;
    }
    const now = uptimeMs();
    const verdict = this.gate.evaluate(now);
    const { lastAt, windowCount, circuitOpenUntil } = this.gate;
    if (!verdict.allow) {
      log.warn('Re-foreground suprimido pelo gate anti-loop', {
        reason: verdict.reason,
        sinceLastMs: now - lastAt,
        circuitOpenMs: Math.max(circuitOpenUntil - now, 0),
        windowCount,
      });
      return false;
    }
    this.gate.record(now);
    log.warn('Background inesperado — trazendo o player de volta (kiosk)');
    return this.bringAppToForeground();
  };

  /** True tells only that the system was asked; whether it did so shows in the application's state. */
  readonly bringAppToForeground = async (): Promise<boolean> => {
    const { intents, build } = this.platform;
    const isAsked = guardedSync(log.error, 'Re-foreground falhou', () => {
      const packageId = build.packageId ?? '';
      intents.openApplication(packageId);
      log.info('Re-foreground pedido ao sistema', { packageId });
      return true;
    });
    return isAsked === true;
  };

  private follow({ phase, state, prevState }: AppLifecycleEvent): void {
    if (phase === 'foreground') return this.rest();
    // Every start passes through the background; who is left there hears of it again.
    const isStart = phase === 'background' && state === prevState;
    if (!isStart && (phase === 'background' || this.stopWaiting === null)) this.insist();
  }

  private rest(): void {
    this.stopWaiting?.();
    this.stopWaiting = null;
    this.attempt = 0;
  }

  private insist(): void {
    this.stopWaiting?.();
    this.stopWaiting = null;
    if (this.lifecycle.isForeground()) return;
    void guarded(log.error, 'enforceForegroundIfUnexpected throw inesperado', () =>
      this.enforceForegroundIfUnexpected(this.lifecycle.getState()),
    );
    // Both tell when they end.
    if (isMaintenanceModeActive() || this.lifecycle.isExpectedBackground()) return;
    this.attempt += 1;
    const pauseMs = computeBackoffDelay({
      attempt: this.attempt,
      baseMs: FIRST_PAUSE_MS,
      maxMs: LONGEST_PAUSE_MS,
    });
    this.stopWaiting = this.platform.timers.after(pauseMs, () => this.insist());
  }
}

export const kioskForegroundEnforcer = new KioskForegroundEnforcer();

export const { evaluateReforeground, enforceForegroundIfUnexpected, bringAppToForeground } =
  kioskForegroundEnforcer;

export const {
  markIntentionalSystemActivity: markExpectedBackground,
  clearIntentionalSystemActivity: clearExpectedBackground,
} = appLifecycle;
