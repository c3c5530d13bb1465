/** The identifiers of a device's hardware, freed of the placeholders that many devices give instead. */
import { withoutAbsent } from '../../lib/withoutAbsent';

export interface HardwareIdentity {
  brand?: string;
  model?: string;
  /** The Android id. */
  platformId?: string;
  osBuildFingerprint?: string;
  osBuildId?: string;
  osInternalBuildId?: string;
  /** Milliseconds since the epoch. */
  appInstallationTime?: number;
}

/** How well an identity tells its device from others. */
export type IdentityCoverage = 'none' | 'minimal' | 'primary' | 'primary_plus_build';

export interface HardwareIdentityWireFormat {
  brand?: string;
  model?: string;
  platform_id?: string;
  os_build_fingerprint?: string;
  os_build_id?: string;
  os_internal_build_id?: string;
  /** Milliseconds since the epoch. */
  app_installation_time?: number;
}

const MAX_LENGTH = 256;
const MIN_PLATFORM_ID_LENGTH = 8;
const PLATFORM_ID = /^[A-Za-z0-9][\w:-]{6,255}$/;

const PLACEHOLDERS: ReadonlySet<string> = new Set([
  ...['', 'unknown', 'null', 'none', 'undefined', 'nil', 'n/a', 'na', 'test', 'tests', 'testing', 'default'],
  ...['generic', 'generic_x86', 'generic_x86_64', 'emulator', 'emulator_x86', 'android', 'robolectric'],
  ...['robotest', '0', '00000000', '0000000000000000', 'ffffffff', 'ffffffffffffffff'],
  ...['deadbeef', 'deadbeefdeadbeef'],
  // A whole generation of Android devices shares this one.
  '9774d56d682e549c',
]);

/** The trimmed text, or null when it says nothing of the device. */
export function cleanIdentifier(value: string | null, minLength: number): string | null {
  if (value === null || hasControlCharacter(value)) return null;
  const text = value.trim();
  if (text.length < minLength || text.length > MAX_LENGTH) return null;
  return PLACEHOLDERS.has(text.toLowerCase()) ? null : text;
}

export function cleanPlatformId(value: string | null): string | null {
  const id = cleanIdentifier(value, MIN_PLATFORM_ID_LENGTH);
  if (id === null || !PLATFORM_ID.test(id)) return null;
  const characters = new Set(id.toLowerCase().replace(/[-_:]/g, ''));
  return characters.size >= 2 ? id : null;
}

/** The installation time by itself identifies nothing. */
export function hasAnyIdentifier(identity: HardwareIdentity): boolean {
  return Boolean(identity.brand ?? identity.model ?? identity.platformId) || hasBuildField(identity);
}

export function classifyCoverage(identity: HardwareIdentity): IdentityCoverage {
  if (identity.platformId) return hasBuildField(identity) ? 'primary_plus_build' : 'primary';
  return (identity.brand && identity.model) || hasBuildField(identity) ? 'minimal' : 'none';
}

export function toWireFormat(identity: HardwareIdentity): HardwareIdentityWireFormat {
  return withoutAbsent({
    brand: identity.brand,
    model: identity.model,
    platform_id: identity.platformId,
    os_build_fingerprint: identity.osBuildFingerprint,
    os_build_id: identity.osBuildId,
    os_internal_build_id: identity.osInternalBuildId,
    app_installation_time: identity.appInstallationTime,
  });
}

function hasBuildField({ osBuildFingerprint, osBuildId, osInternalBuildId }: HardwareIdentity): boolean {
  return Boolean(osBuildFingerprint ?? osBuildId ?? osInternalBuildId);
}

function hasControlCharacter(text: string): boolean {
  return [...text].some((character) => character < ' ' || character === '\u007f');
}
