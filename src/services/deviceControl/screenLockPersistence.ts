/** Remembers over restarts that the dashboard has locked the screen. */
import { errorText } from '../../lib/errorText';
import { guarded } from '../../lib/guarded';
import { asRecord } from '../../lib/records';
import { device, type KeyValueStore } from '../../platform';
import { getLogger } from '../logging/getLogger';

/** How long a screen without a server stays locked. */
export const LOCK_GRACE_DAYS = 7;

const KEY = '@quenvaris:screen_lock';
const DAY_MS = 24 * 3_600_000;

const log = getLogger('screen-lock-persistence');

export interface ScreenLockRestoreResult {
  locked: boolean;
  /** There was a lock, and its grace has run out. */
  expired: boolean;
  ageDays: number;
}

const UNLOCKED: ScreenLockRestoreResult = { locked: false, expired: false, ageDays: 0 };

/** Never rejects. */
export async function persistScreenLock(
  locked: boolean,
  lockedAt = Date.now(),
  storage: KeyValueStore = device.storage,
): Promise<void> {
  await guarded(log.warn, 'Falha ao persistir screen lock (segue em memória)', () =>
    locked ? storage.set(KEY, JSON.stringify({ locked, lockedAt })) : storage.remove(KEY),
  );
}

export function clearScreenLock(storage?: KeyValueStore): Promise<void> {
  return persistScreenLock(false, undefined, storage);
}

/** Never rejects. */
export async function restoreScreenLock(
  now = Date.now(),
  storage: KeyValueStore = device.storage,
): Promise<ScreenLockRestoreResult> {
  try {
    const text = await storage.get(KEY);
    if (text === null) return UNLOCKED;
    const { locked, lockedAt } = asRecord(JSON.parse(text));
    if (locked !== true || typeof lockedAt !== 'number') return UNLOCKED;

    const ageDays = Math.max(0, (now - lockedAt) / DAY_MS);
    const age = { ageDays: Math.round(ageDays) };
    if (ageDays <= LOCK_GRACE_DAYS) {
      log.info('Screen lock restaurado do storage (boot offline)', age);
      return { locked: true, expired: false, ageDays };
    }
    log.warn('Screen lock local EXPIROU — liberando por carência', { ...age, graceDays: LOCK_GRACE_DAYS });
    await clearScreenLock(storage);
    return { locked: false, expired: true, ageDays };
  } catch (error) {
    log.warn('Falha ao restaurar screen lock (assumindo destravado)', { error: errorText(error) });
    return UNLOCKED;
  }
}
