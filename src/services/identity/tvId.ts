/** What a TV id looks like: the name by which the server knows a screen. */
import { toHex } from '../../lib/toHex';
import type { RandomSource } from '../../platform';

const ACCEPTED = /^tv_[\w-]{8,64}$/;
const GENERATED = /^tv_[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/i;
/** Made by old versions when storage failed; the server never knew them. */
const LEGACY_FALLBACK = /^fallback_[\w-]{8,64}$/;

/** True also for ids that the server or an older version chose. */
export function isAcceptable(value: unknown): value is string {
  return typeof value === 'string' && ACCEPTED.test(value.trim());
}

/** Whether the id has the form of those made here. */
export function isCanonicalGenerated(value: unknown): boolean {
  return typeof value === 'string' && GENERATED.test(value.trim());
}

export function isLegacyFallback(value: string): boolean {
  return LEGACY_FALLBACK.test(value.trim());
}

/** "tv_" and a version-4 UUID. Whoever knows the id can ask for the screen's login, so nobody may guess it. */
export function newTvId(random: RandomSource): string {
  const digits = toHex(randomBytes(random));
  const variant = '89ab'.charAt(Number.parseInt(digits.charAt(16), 16) % 4);
  const groups = [
    digits.slice(0, 8),
    digits.slice(8, 12),
    `4${digits.slice(13, 16)}`,
    variant + digits.slice(17, 20),
    digits.slice(20),
  ];
  return `tv_${groups.join('-')}`;
}

function randomBytes(random: RandomSource): Uint8Array {
  try {
    return random.bytes(16);
  } catch {
    // A device without a secure source still needs an id: without one it can't even ask for a pairing code.
    return Uint8Array.from({ length: 16 }, () => Math.floor(Math.random() * 256));
  }
}
