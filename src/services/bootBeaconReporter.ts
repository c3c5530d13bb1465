import { getLogger } from './logging/getLogger';
import { type BootBeacon, clearBootBeacons, getPendingBootBeacons } from './supervision/nativeWatchdogBridge';

const log = getLogger('BOOT');

/** A device that has just started may not know the date yet, but it knows how long it has been running. */
export function bootClockConfidence({ wall_clock_ms, uptime_ms }: BootBeacon, now = Date.now()) {
  const estimatedBootAt = now - uptime_ms;
  return { estimatedBootAt, wallClockDriftMs: Math.abs(wall_clock_ms - estimatedBootAt) };
}

/** Writes the starts that the package has noted to the log; gives their number. */
export async function reportPendingBootBeacons(now = Date.now()): Promise<number> {
  const pending = await getPendingBootBeacons();
  if (!pending || pending.beacons.length === 0) return 0;
  for (const beacon of pending.beacons) {
    const { estimatedBootAt, wallClockDriftMs } = bootClockConfidence(beacon, now);
    log.info('Boot registrado pelo nativo (antes do início da lógica do app)', {
      ...beacon,
      estimated_boot_at: estimatedBootAt,
      wall_clock_drift_ms: wallClockDriftMs,
      total_boots: pending.totalBoots,
    });
  }
  await clearBootBeacons();
  return pending.beacons.length;
}
