import { persistScreenLock, restoreScreenLock } from '../../../services/screenLock';
import type { GetTVStore, LockActions, SetTVStore } from '../state';

/** The remote screen lock. A locked screen asks for no playlist; an unlocked one wants the newest at once. */
export function createLockActions(set: SetTVStore, get: GetTVStore): LockActions {
  return {
    applyScreenLock(locked) {
      const { isScreenLocked, stopMediaSyncScheduler, refreshMediasNow } = get();
      if (isScreenLocked === locked) return;
      void persistScreenLock(locked);
      set({ isScreenLocked: locked });
      if (locked) stopMediaSyncScheduler();
      // The refresh logs its own failure, which doesn't lock the screen again.
      else refreshMediasNow('screen_unlock', true).catch(() => undefined);
    },

    async restorePersistedScreenLock() {
      const { locked } = await restoreScreenLock(Date.now());
      if (locked) set({ isScreenLocked: true });
    },
  };
}
