import { persistScreenLock, restoreScreenLock } from '../../../services/screenLockPersistence';
import type { GetTVStore, LockActions, SetTVStore } from '../state';

/** The remote screen lock. Locking ends the look-outs for a new playlist; unlocking wants the newest at once. */
export function createLockActions(set: SetTVStore, get: GetTVStore): LockActions {
  return {
    applyScreenLock(locked) {
      const { isScreenLocked, stopMediaSyncScheduler, startMediaSyncScheduler, refreshMediasNow } = get();
      if (isScreenLocked === locked) return;
      void persistScreenLock(locked);
      set({ isScreenLocked: locked });
      if (locked) {
        stopMediaSyncScheduler();
        return;
      }
      // The refresh logs its own failure, which doesn't lock the screen again.
      refreshMediasNow('screen_unlock', true).catch(() => undefined);
      // Its own first refresh joins the one that runs.
      startMediaSyncScheduler();
    },

    async restorePersistedScreenLock() {
      const { locked } = await restoreScreenLock();
      if (locked) set({ isScreenLocked: true });
    },
  };
}
