/** Remembers over restarts that the dashboard has locked the screen. */
import * as v from 'valibot';

import { getLogger } from '../logging/getLogger';
import { safeJsonParse } from '../persistence/safeJsonParse';
import { StoredFact, textUnder } from '../persistence/StoredFact';
import { ACCOUNT_KEYS } from '../persistence/storedKeys';

/** How long a screen without a server stays locked. */
export const LOCK_GRACE_DAYS = 7;

const DAY_MS = 24 * 3_600_000;

const log = getLogger('screen-lock-persistence');

const ScreenLockRecord = v.object({ locked: v.literal(true), lockedAt: v.number() });
type ScreenLockRecord = v.InferOutput<typeof ScreenLockRecord>;

const storedLock = new StoredFact<ScreenLockRecord>(textUnder(ACCOUNT_KEYS.SCREEN_LOCK), {
  parse: (text) => safeJsonParse(text, null, ScreenLockRecord),
  onUnread: (context) => log.warn('Falha ao restaurar screen lock (assumindo destravado)', context),
  onUnwritten: (context) => log.warn('Falha ao persistir screen lock (segue em memória)', context),
});

export interface ScreenLockRestoreResult {
  locked: boolean;
  /** There was a lock, and its grace has run out. */
  expired: boolean;
  ageDays: number;
}

/** Never rejects. */
export async function persistScreenLock(locked: boolean, lockedAt = Date.now()): Promise<void> {
  await storedLock.set(locked ? { locked, lockedAt } : null);
}

export const clearScreenLock = (): Promise<void> => persistScreenLock(false);

/** Answers when the disk does, which a start must not wait for without an end. Never rejects. */
export async function restoreScreenLock(now = Date.now()): Promise<ScreenLockRestoreResult> {
  const record = await storedLock.read();
  if (!record) return { locked: false, expired: false, ageDays: 0 };
  const ageDays = Math.max(0, (now - record.lockedAt) / DAY_MS);
  const age = { ageDays: Math.round(ageDays) };
  if (ageDays <= LOCK_GRACE_DAYS) {
    log.info('Screen lock restaurado do storage (boot offline)', age);
    return { locked: true, expired: false, ageDays };
  }
  log.warn('Screen lock local EXPIROU — liberando por carência', { ...age, graceDays: LOCK_GRACE_DAYS });
  await clearScreenLock();
  return { locked: false, expired: true, ageDays };
}
