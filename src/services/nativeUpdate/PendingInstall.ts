import * as v from 'valibot';

import { guarded } from '../../lib/guarded';
import { safeJsonParse } from '../logging/safeJsonParse';
import { device, type KeyValueStore } from '../../platform';
import { getLogger } from '../logging/getLogger';
import { NativeUpdatePayloadSchema, type NativeUpdatePayload } from './payload';

const log = getLogger('native-update-persist');

const STORAGE_KEY = '@quenvaris/native_update_pending';
export const RESUME_TTL_MS = 86_400_000;
export const MAX_INSTALL_ATTEMPTS = 3;

const RecordSchema = v.object({
  payload: NativeUpdatePayloadSchema,
  phase: v.picklist(['downloading', 'downloaded', 'installing']),
  savedAt: v.number(),
  attempts: v.optional(v.number(), 0),
});
/** The update in hand, how far it got, and how often its build has failed here. */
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

export const isSameBuildQuarantined = (
  record: NativeUpdatePendingRecord | null,
  versionCode: number,
): record is NativeUpdatePendingRecord =>
  record?.payload.versionCode === versionCode && record.attempts >= MAX_INSTALL_ATTEMPTS;

/** The one record, on the device's storage. No failure of it stops an update. */
export class PendingInstall {
  constructor(private readonly storage: KeyValueStore = device.storage) {}

  async readPendingUpdate(): Promise<NativeUpdatePendingRecord | null> {
    const text = await guarded(log.warn, 'Falha ao ler update pendente', () => this.storage.get(STORAGE_KEY));
    return text ? safeJsonParse(text, null, RecordSchema) : null;
  }

  /** How often this build has failed here. */
  async attemptsOf(versionCode: number): Promise<number> {
    const record = await this.readPendingUpdate();
    return record?.payload.versionCode === versionCode ? record.attempts : 0;
  }

  async savePendingUpdate(
    payload: NativeUpdatePayload,
    phase: NativeUpdatePendingRecord['phase'],
    attempts: number,
  ): Promise<void> {
    const record: NativeUpdatePendingRecord = { payload, phase, savedAt: Date.now(), attempts };
    await guarded(log.warn, 'Falha ao persistir update pendente (não crítico)', () =>
      this.storage.set(STORAGE_KEY, JSON.stringify(record)),
    );
  }

  async clearPendingUpdate(): Promise<void> {
    await guarded(log.warn, 'Falha ao limpar update pendente', () => this.storage.remove(STORAGE_KEY));
  }
}
