import { isWithin } from '../../../lib/isWithin';
import { getLogger } from '../../../services/logging/getLogger';

const log = getLogger('pairing-polling');

const GRACE_PERIOD_MS = 180_000;

let bootedAt: number | null = null;

/** After an update the first minutes are slow, and a slow screen must not be taken for a stuck one. */
export function markPostOTABoot(): void {
  bootedAt = Date.now();
  log.info('Post-OTA boot registrado para watchdog', { gracePeriodMs: GRACE_PERIOD_MS });
}

/** Null when this run of the logic didn't begin with an update. */
export function postOTABootAgeMs(): number | null {
  return bootedAt === null ? null : Date.now() - bootedAt;
}

export function isPostOTAGracePeriodActive(): boolean {
  const age = postOTABootAgeMs();
  return age !== null && isWithin(GRACE_PERIOD_MS, age);
}
