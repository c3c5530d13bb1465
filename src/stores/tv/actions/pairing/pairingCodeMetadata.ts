/*
 * Derives a pairing code's expiry and remaining seconds from its creation time.
 */
import { PAIRING_CODE_TTL_MS, PAIRING_CODE_TTL_SECONDS } from '../../../../constants/timingConstants';
import type { PairingCodeMetadata } from '../../state';

export const PAIRING_CODE_TTL_S = PAIRING_CODE_TTL_SECONDS;

export function buildPairingCodeMetadata(
  code: string,
  createdAt = Date.now(),
  now = Date.now(),
): PairingCodeMetadata {
  const expiresAt = createdAt + PAIRING_CODE_TTL_MS;
  return {
    code,
    createdAt,
    expiresAt,
    isExpired: now >= expiresAt,
    timeRemaining: Math.max(Math.ceil((expiresAt - now) / 1000), 0),
  };
}

/**
 * A missing creation time, 0 included, counts as expired.
 */
export function isPairingCodeExpired(createdAt: number | null | undefined, now = Date.now()): boolean {
  return !createdAt || now - createdAt > PAIRING_CODE_TTL_MS;
}
