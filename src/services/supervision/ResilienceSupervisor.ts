import * as v from 'valibot';

import { errorText } from '../../lib/errorText';
import { guarded } from '../../lib/guarded';
import { inTime } from '../../lib/inTime';
import { Stopwatch } from '../../lib/Stopwatch';
import { device, type KeyValueStore, type SteadyTimers } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { safeJsonParse } from '../persistence/safeJsonParse';
import { ACCOUNT_KEYS } from '../persistence/storedKeys';
import { evaluateReloadHistory } from '../restart/ReloadHistory';
import type { UpdateFlow } from '../restart/updateCoordinator';
import { isSafeModeActive } from './recovery/safeMode';

const log = getLogger('resilience');

export const RECOVERY_COALESCE_MS = 8_000;
/** Offline, or behind another application, an update may never come. */
const UPDATE_LIMIT_MS = 60_000;
const DAY_MS = 86_400_000;
const HARMLESS_KEY = ACCOUNT_KEYS.HARMLESS_FAILURES;
const MOST_REMEMBERED = 50;
/** Times, sizes, ids and addresses in a message don't make it another failure. */
const VARYING = /\S*[\d/]\S*/g;

export interface UnhealthySignal {
  kind: string;
  /** The same text for the same failure. */
  detail: string;
  fatal?: boolean;
}

export type RecoveryAction = 'safe_mode' | 'apply_ota' | 'dry_reload';

export interface RecoveryOperations {
  /** An update of the logic was downloaded, or is offered. */
  isOtaAvailable(): boolean;
  /** Restarts the logic with the update. When it settles, that has failed. */
  applyOta(): Promise<unknown>;
  /** When it settles, the logic was not restarted. */
  dryReload(reason: string, source: string): Promise<unknown>;
  enterSafeMode(reason: string): Promise<void>;
  /** In milliseconds since the epoch. */
  readReloadHistory(): Promise<number[]>;
  /** What is about to restart or to replace the logic by itself. */
  activeUpdateFlow(): UpdateFlow | null;
}

export function decideRecovery(state: { circuitOpen: boolean; otaAvailable: boolean }): RecoveryAction {
  if (state.circuitOpen) return 'safe_mode';
  return state.otaAvailable ? 'apply_ota' : 'dry_reload';
}

/**
 * Hears of everything that the application can't mend by itself, and restarts the logic, or has it do with less when
 * restarts don't help.
 */
export class ResilienceSupervisor {
  private operations: RecoveryOperations | null = null;
  private recovering = false;
  private readonly sinceAction = new Stopwatch();

  constructor(
    private readonly storage: KeyValueStore = device.storage,
    private readonly timers: SteadyTimers = device.timers,
  ) {}

  configure(operations: RecoveryOperations): void {
    this.operations = operations;
  }

  /** Never rejects. When it settles, the logic runs on, and whoever has reported may have to report again. */
  readonly reportUnhealthy = async (signal: UnhealthySignal): Promise<void> => {
    const { operations } = this;
    const { kind, detail, fatal = false } = signal;
    if (!operations) return log.warn('reportUnhealthy antes de configure() — ignorado', { kind });
    if (this.recovering || this.sinceAction.isWithin(RECOVERY_COALESCE_MS)) {
      return log.debug('Sinal de falha coalescido (recuperação recente/em andamento)', { kind, detail });
    }
    const flow = operations.activeUpdateFlow();
    if (flow) return log.warn('Sinal de falha durante uma atualização: ela vem primeiro', { kind, flow });
    this.recovering = true;
    this.sinceAction.start();
    try {
      // In safe mode restarts have shown that they don't help, and the screen goes on playing with less.
      if ((!fatal || isSafeModeActive()) && (await this.wasTriedToday(detail))) {
        log.warn('Falha repetida: apenas registrada', { kind, detail });
        this.sinceAction.reset();
      } else await this.recover(operations, { kind, detail, fatal });
    } catch (error) {
      log.error('RESILIENCE: erro ao executar recuperação', { error: errorText(error) });
    } finally {
      this.recovering = false;
    }
  };

  private async recover(operations: RecoveryOperations, signal: Required<UnhealthySignal>): Promise<void> {
    const { kind } = signal;
    const history = await operations.readReloadHistory();
    const circuitOpen = !evaluateReloadHistory(history, Date.now()).allow;
    const otaAvailable = operations.isOtaAvailable();
    const action = decideRecovery({ circuitOpen, otaAvailable });
    log.warn('RESILIENCE: sinal de falha — decidindo recuperação', {
      ...signal,
      otaAvailable,
      circuitOpen,
      action,
    });
    if (action === 'safe_mode') return operations.enterSafeMode(`circuit_open:${kind}`);
    if (action === 'apply_ota') {
      await guarded(log.warn, 'Atualização não serviu de recuperação', () =>
        inTime(operations.applyOta(), UPDATE_LIMIT_MS, undefined, undefined, (ms, ring) =>
          this.timers.after(ms, ring),
        ),
      );
      const flow = operations.activeUpdateFlow();
      // Its own attempt may still hold on to the lock.
      if (flow && flow !== 'ota') return undefined;
    }
    await operations.dryReload(`resilience_${kind}`, 'resilienceSupervisor');
  }

  /**
   * A failure that restarts don't mend, and that nobody notices, must not restart the player all day. So one that can't
   * be remembered counts as tried.
   */
  private async wasTriedToday(detail: string): Promise<boolean> {
    const failure = detail.replace(VARYING, '#');
    const text = await guarded(log.debug, 'Falha ao ler recuperações anteriores', () =>
      this.storage.get(HARMLESS_KEY),
    );
    const tried: Record<string, number> = text
      ? safeJsonParse(text, {}, v.record(v.string(), v.number()))
      : {};
    const now = Date.now();
    const last = tried[failure];
    if (last !== undefined && Math.abs(now - last) < DAY_MS) return true;
    const remembered = Object.entries({ ...tried, [failure]: now }).slice(-MOST_REMEMBERED);
    const isRemembered = await guarded(log.warn, 'Falha ao lembrar recuperação', async () => {
      await this.storage.set(HARMLESS_KEY, JSON.stringify(Object.fromEntries(remembered)));
      return true;
    });
    return !isRemembered;
  }
}

export const resilienceSupervisor = new ResilienceSupervisor();
