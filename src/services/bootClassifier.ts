/** How the last run of the application has ended, told by what it left behind. */
import { guarded } from '../lib/guarded';
import { getDeviceCapability } from './device/deviceCapability';
import { getLogger } from './logging/getLogger';
import { readBootStaleness } from './supervision/appHeartbeatPersistence';
import { readLastReloadEvent, type ReloadEvent } from './safeReload';
import { healthEventBatcher } from './telemetry/healthEventBatcher';

const log = getLogger('boot');

export const CRASH_STALENESS_THRESHOLD_MS = 90_000;
export const APP_GAP_MIN_MS = 120_000;

export interface BootSignals {
  lastReload: ReloadEvent | null;
  hadPreviousHeartbeat: boolean;
  heartbeatStalenessMs: number;
}

export interface BootClassification {
  reason: 'crash_recovery' | 'cold_first' | 'ota_reload' | 'scheduled_reload' | 'graceful_reload';
  /** Somebody wanted it. */
  graceful: boolean;
  detail: string;
}

/** Whether a shop saw nothing for a while although nobody had wanted that, and for how long. */
export interface AppGapDecision {
  emit: boolean;
  durationSec: number;
}

export function classifyBoot(signals: BootSignals): BootClassification {
  const { lastReload, hadPreviousHeartbeat, heartbeatStalenessMs } = signals;
  if (!lastReload && !hadPreviousHeartbeat) {
    return { reason: 'cold_first', graceful: true, detail: 'no_previous_session' };
  }
  if (!lastReload) {
    const age = heartbeatStalenessMs >= CRASH_STALENESS_THRESHOLD_MS ? 'stale' : 'recent';
    const seconds = Math.round(heartbeatStalenessMs / 1000);
    return { reason: 'crash_recovery', graceful: false, detail: `no_reload + ${age}_heartbeat ${seconds}s` };
  }
  const { reason, source } = lastReload;
  if (reason === 'ota_update' || reason.startsWith('error_recovery_ota')) {
    return { reason: 'ota_reload', graceful: true, detail: reason };
  }
  const isScheduled = reason === 'scheduled_memory_reset' || source === 'scheduledReloadService';
  return { reason: isScheduled ? 'scheduled_reload' : 'graceful_reload', graceful: true, detail: reason };
}

export function decideAppGap(signals: BootSignals, { graceful }: BootClassification): AppGapDecision {
  const { hadPreviousHeartbeat, heartbeatStalenessMs } = signals;
  const emit = hadPreviousHeartbeat && !graceful && heartbeatStalenessMs >= APP_GAP_MIN_MS;
  return { emit, durationSec: emit ? Math.floor(heartbeatStalenessMs / 1000) : 0 };
}

export async function collectBootSignals(): Promise<BootSignals> {
  const [lastReload, staleness] = await Promise.all([
    readLastReloadEvent(),
    guarded(log.debug, 'Heartbeat anterior ilegível', () => readBootStaleness()),
  ]);
  return {
    lastReload,
    hadPreviousHeartbeat: staleness?.hadPrevious ?? false,
    heartbeatStalenessMs: staleness?.stalenessMs ?? 0,
  };
}

export async function classifyAndLogBoot(): Promise<BootClassification> {
  const signals = await collectBootSignals();
  const classification = classifyBoot(signals);
  const { tier, totalMemoryBytes } = getDeviceCapability();
  log[classification.reason === 'crash_recovery' ? 'warn' : 'info']('boot.classified', {
    ...classification,
    memoryTier: tier,
    totalMemoryMB: totalMemoryBytes === null ? null : Math.round(totalMemoryBytes / 1024 ** 2),
    heartbeatStalenessMs: signals.heartbeatStalenessMs || null,
  });
  const { emit, durationSec } = decideAppGap(signals, classification);
  if (emit) {
    log.info('uptime.app_gap', { durationSec, reason: classification.reason });
    healthEventBatcher.enqueue({ eventType: 'app_gap', durationSec, detail: classification.reason });
  }
  return classification;
}
