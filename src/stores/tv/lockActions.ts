import { persistScreenLock, restoreScreenLock } from '../../services/deviceControl/screenLockPersistence';
import type { LockActions, TVStoreApi } from './state';

/** The remote screen lock. Locking ends the look-outs for a new playlist; unlocking wants the newest at once. */
export function createLockActions(store: TVStoreApi): LockActions {
  return {
    applyScreenLock(locked) {
      const { isScreenLocked, stopMediaSyncScheduler, startMediaSyncScheduler, refreshMediasNow } =
        store.getState();
      if (isScreenLocked === locked) return;
      void persistScreenLock(locked);
      store.setState({ isScreenLocked: locked });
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
      if (locked) store.setState({ isScreenLocked: true });
    },
  };
}
