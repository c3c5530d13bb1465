import { PAIRING_CODE_TTL_MS } from '../../../constants/timingConstants';
import type { PairingCodeMetadata } from '../state';

/** The countdown of a code of the given age. Its dates are of the screen's clock, which may have been set meanwhile. */
export function countDown(code: string, ageMs: number, now = Date.now()): PairingCodeMetadata {
  const remainingMs = Math.max(PAIRING_CODE_TTL_MS - ageMs, 0);
  return {
    code,
    createdAt: Math.round(now - ageMs),
    expiresAt: Math.round(now - ageMs + PAIRING_CODE_TTL_MS),
    isExpired: remainingMs === 0,
    timeRemaining: Math.ceil(remainingMs / 1000),
  };
}
