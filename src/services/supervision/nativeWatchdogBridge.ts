/** The package's own service that outlives the logic: it restarts the application, and notes every start. */
import * as v from 'valibot';

import { guarded, guardedSync } from '../../lib/guarded';
import { inTime } from '../../lib/inTime';
import { device, type AppHeartbeat } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { safeJsonParse } from '../persistence/safeJsonParse';

const log = getLogger('native-watchdog');

const beaconSchema = v.object({
  reason: v.optional(v.string(), ''),
  wall_clock_ms: v.number(),
  uptime_ms: v.number(),
  android_sdk: v.optional(v.nullable(v.number()), null),
});

/** One start of the device's, noted before the logic ran. */
export type BootBeacon = v.InferOutput<typeof beaconSchema>;

export type NativeMemoryInfo = NonNullable<Awaited<ReturnType<NonNullable<AppHeartbeat['getMemoryInfo']>>>>;

const MEMORY_LIMIT_MS = 5000;

const heartbeat = () => device.nativeServices.find('AppHeartbeat');

export const isNativeWatchdogAvailable = (): boolean =>
  guardedSync(log.debug, 'Watchdog nativo inacessível', () => heartbeat() !== null) ?? false;

export async function ensureNativeWatchdog(): Promise<void> {
  log.info('native_watchdog.availability', { available: isNativeWatchdogAvailable() });
  await guarded(log.warn, 'Falha ao agendar watchdog nativo', () => heartbeat()?.ensureWatchdogScheduled?.());
}

/** Silence is what the package's watchdog acts upon. */
export function nativeBeat(time: number, isInForeground: boolean): void {
  void guarded(log.debug, 'Watchdog nativo não ouviu', () => heartbeat()?.beat?.(time, isInForeground));
}

export async function getPendingBootBeacons(): Promise<{
  beacons: BootBeacon[];
  totalBoots: number;
} | null> {
  const answer = await guarded(log.warn, 'Falha ao ler boots registrados pelo nativo', () =>
    heartbeat()?.getPendingBootBeacons?.(),
  );
  if (!answer) return null;
  const beacons = safeJsonParse(answer.beacons, null, v.array(beaconSchema));
  const { totalBoots } = answer;
  return beacons && { beacons, totalBoots: Number.isFinite(totalBoots) ? totalBoots : 0 };
}

export async function clearBootBeacons(): Promise<boolean> {
  const isCleared = await guarded(log.warn, 'Falha ao limpar boots registrados pelo nativo', () =>
    heartbeat()?.clearBootBeacons?.(),
  );
  return isCleared === true;
}

/** Null on a package that can't tell, and when it takes too long. */
export async function getNativeMemoryInfo(): Promise<NativeMemoryInfo | null> {
  const answer = await guarded(log.warn, 'Falha ao ler memória do nativo', () => {
    const reading = heartbeat()?.getMemoryInfo?.();
    return reading && inTime(reading, MEMORY_LIMIT_MS, null);
  });
  return answer ?? null;
}
