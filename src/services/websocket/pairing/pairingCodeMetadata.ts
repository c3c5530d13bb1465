import { PAIRING_CODE_TTL_MS, PAIRING_CODE_TTL_SECONDS } from '../../../constants/timingConstants';

/** @public In seconds, as `timeRemaining`: what is left of a new code. */
export const PAIRING_CODE_TTL_S = PAIRING_CODE_TTL_SECONDS;

/** The shown code's countdown; times are milliseconds since the epoch, the remainder whole seconds. */
export interface PairingCodeMetadata {
  code: string;
  createdAt: number;
  expiresAt: number;
  isExpired: boolean;
  timeRemaining: number;
}

export function buildPairingCodeMetadata(
  code: string,
  createdAt = Date.now(),
  now = Date.now(),
): PairingCodeMetadata {
  const expiresAt = createdAt + PAIRING_CODE_TTL_MS;
  const remainingMs = Math.max(expiresAt - now, 0);
  return {
    code,
    createdAt,
    expiresAt,
    isExpired: remainingMs === 0,
    timeRemaining: Math.ceil(remainingMs / 1000),
  };
}

/** @public For whoever knows a code only by its age. One of an unknown age is none. */
export function isPairingCodeExpired(createdAt: number | null | undefined, now = Date.now()): boolean {
  return !createdAt || now - createdAt > PAIRING_CODE_TTL_MS;
}
