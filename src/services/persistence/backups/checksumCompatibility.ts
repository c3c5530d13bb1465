/*
 * Reads the stored text of the login record and of the complete state, works out from its shape
 * which checksum each carries, and compares that with what this device can compute itself. The two
 * reads run one after the other on the store passed in, and checksumKindOf then sorts the texts
 * without verifying any checksum. Nothing is written here: the result only says whether storing
 * the records anew would change their kind.
 */
import { errorText } from '../../../lib/errorText';
import { asRecord } from '../../../lib/records';
import { device, type Digests, type KeyValueStore } from '../../../platform';
import { getLogger } from '../../logging/getLogger';
import { isEnvelope } from '../integrityWrapper';
import { STORAGE_KEYS } from '../storedKeys';
import type { PersistenceBackups } from './PersistenceBackups';

/**
 * 'legacy' is a record stored bare, without an envelope; 'none' covers an absent text, an
 * unreadable one and an unrecognised checksum.
 */
type ChecksumKind = 'none' | 'legacy' | 'simple' | 'md5';

export interface ChecksumCompatibilityInfo {
  hasDigestFacility: boolean;
  authDataType: ChecksumKind;
  completeStateType: ChecksumKind;
  /** Some stored record has another kind of checksum than this device would write. */
  migrationRecommended: boolean;
  backupCount: number;
}

const log = getLogger('persistence-service');

/** Which checksums the stored records carry. Never rejects. */
export async function getChecksumCompatibilityInfo(
  storage: KeyValueStore,
  backups: PersistenceBackups,
  digests: Digests = device.digests,
): Promise<ChecksumCompatibilityInfo> {
  try {
    const hasDigestFacility = digests.available;
    const authDataType = checksumKindOf(await storage.get(STORAGE_KEYS.TV_DATA));
    const completeStateType = checksumKindOf(await storage.get(STORAGE_KEYS.TV_COMPLETE_STATE));
    // With digests, a record marked 'simple' counts as outdated; without them an 'md5' one does,
    // since this device can't recompute it. 'none' is in neither list, so a missing record never
    // leads to a recommendation.
    const outdated: ChecksumKind[] = hasDigestFacility ? ['legacy', 'simple'] : ['md5'];
    return {
      hasDigestFacility,
      authDataType,
      completeStateType,
      migrationRecommended: outdated.includes(authDataType) || outdated.includes(completeStateType),
      backupCount: (await backups.keys()).length,
    };
  } catch (error) {
    log.error('Erro ao verificar compatibilidade', { error: errorText(error) });
    // A failed read reports no digests either, even if the device has them, so the log entry is
    // what tells a failure from an empty store.
    return {
      hasDigestFacility: false,
      authDataType: 'none',
      completeStateType: 'none',
      migrationRecommended: false,
      backupCount: 0,
    };
  }
}

function checksumKindOf(text: string | null): ChecksumKind {
  if (!text) return 'none';
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch {
    // Unreadable counts as not there.
    return 'none';
  }
  if (!isEnvelope(value)) return 'legacy';
  const { checksum } = asRecord(asRecord(value)['integrity']);
  if (typeof checksum !== 'string') return 'none';
  if (checksum.startsWith('simple_')) return 'simple';
  // Just the length decides here: 'error_19b2d2a1b4b' has 17 characters and gives 'none'.
  return checksum.length === 32 ? 'md5' : 'none';
}
