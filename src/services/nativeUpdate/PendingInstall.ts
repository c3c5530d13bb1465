import * as v from 'valibot';

import { guarded } from '../../lib/guarded';
import { device, type KeyValueStore } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { safeJsonParse } from '../persistence/safeJsonParse';
import { DEVICE_KEYS } from '../persistence/storedKeys';
import { NativeUpdatePayloadSchema, type NativeUpdatePayload } from './payload';

const log = getLogger('native-update-persist');

const STORAGE_KEY = DEVICE_KEYS.NATIVE_UPDATE_PENDING;
export const RESUME_TTL_MS = 86_400_000;
export const MAX_INSTALL_ATTEMPTS = 3;
/** The question lies over the shop's content for minutes. */
const ASK_AGAIN_MS = 28 * 3_600_000;
/** Whoever has used the remote control within this time can answer, and is asked no more often. */
export const PRESENCE_MS = 10 * 60_000;

const RecordSchema = v.object({
  payload: NativeUpdatePayloadSchema,
  phase: v.picklist(['downloading', 'downloaded', 'installing']),
  savedAt: v.number(),
  attempts: v.optional(v.number(), 0),
  isReported: v.optional(v.boolean(), false),
});
/**
 * The update in hand, how far it got, how often its build has failed here, and whether the server knows that it was given
 * up.
 */
export type NativeUpdatePendingRecord = v.InferOutput<typeof RecordSchema>;

export type PendingClass = 'installed' | 'quarantined' | 'stale' | 'resume';

/** What to do at a start with an update that an earlier run had in hand. */
export function classifyPendingOnBoot(
  record: NativeUpdatePendingRecord,
  installedVersionCode: number,
  now = Date.now(),
): PendingClass {
  const { payload, phase, attempts, savedAt } = record;
  if (installedVersionCode >= 0 && payload.versionCode <= installedVersionCode) {
    return phase === 'downloading' ? 'stale' : 'installed';
  }
  // However old: the same build would fail again.
  if (attempts >= MAX_INSTALL_ATTEMPTS) return 'quarantined';
  return now - savedAt > RESUME_TTL_MS ? 'stale' : 'resume';
}

/** @public For whoever needs no more than yes or no. */
export const shouldResume = (...known: Parameters<typeof classifyPendingOnBoot>): boolean =>
  classifyPendingOnBoot(...known) === 'resume';

/** An offer that was wrong about its file can be put right under the same number. */
const isSamePackage = (one: NativeUpdatePayload, other: NativeUpdatePayload): boolean =>
  (['versionCode', 'md5', 'sha256', 'sizeBytes'] as const).every(
    (fact) => (one[fact] ?? null) === (other[fact] ?? null),
  );

export const isSameBuildQuarantined = (
  record: NativeUpdatePendingRecord | null,
  payload: NativeUpdatePayload,
): record is NativeUpdatePendingRecord =>
  record !== null && isSamePackage(record.payload, payload) && record.attempts >= MAX_INSTALL_ATTEMPTS;

/** Somebody was asked for this package, and it isn't installed. By another hour of the day, somebody else may be there. */
export const wasAskedLately = (
  record: NativeUpdatePendingRecord | null,
  payload: NativeUpdatePayload,
  isSomebodyThere: boolean,
  now = Date.now(),
): boolean =>
  record !== null &&
  record.phase === 'installing' &&
  isSamePackage(record.payload, payload) &&
  Math.abs(now - record.savedAt) < (isSomebodyThere ? PRESENCE_MS : ASK_AGAIN_MS);

/** The one record, on the device's storage. No failure of it stops an update. */
export class PendingInstall {
  constructor(private readonly storage: KeyValueStore = device.storage) {}

  async readPendingUpdate(): Promise<NativeUpdatePendingRecord | null> {
    const text = await guarded(log.warn, 'Falha ao ler update pendente', () => this.storage.get(STORAGE_KEY));
    return text ? safeJsonParse(text, null, RecordSchema) : null;
  }

  /** The attempts at the same package stay counted; another one begins anew. */
  async savePendingUpdate(
    payload: NativeUpdatePayload,
    phase: NativeUpdatePendingRecord['phase'],
    addedAttempts = 0,
  ): Promise<void> {
    const before = await this.readPendingUpdate();
    const attempts = before && isSamePackage(before.payload, payload) ? before.attempts : 0;
    await this.write({
      payload,
      phase,
      savedAt: Date.now(),
      attempts: attempts + addedAttempts,
      isReported: false,
    });
  }

  /** An installation counts before it begins: most likely, this process doesn't live to see its end. */
  bumpInstallAttempt(payload: NativeUpdatePayload, phase: NativeUpdatePendingRecord['phase']): Promise<void> {
    return this.savePendingUpdate(payload, phase, 1);
  }

  markReported(record: NativeUpdatePendingRecord): Promise<void> {
    return this.write({ ...record, isReported: true });
  }

  /** Its failures count no more. When it was last tried stays known. */
  forgive(record: NativeUpdatePendingRecord): Promise<void> {
    return this.write({ ...record, attempts: 0 });
  }

  async clearPendingUpdate(): Promise<void> {
    await guarded(log.warn, 'Falha ao limpar update pendente', () => this.storage.remove(STORAGE_KEY));
  }

  private async write(record: NativeUpdatePendingRecord): Promise<void> {
    await guarded(log.warn, 'Falha ao persistir update pendente (não crítico)', () =>
      this.storage.set(STORAGE_KEY, JSON.stringify(record)),
    );
  }
}
