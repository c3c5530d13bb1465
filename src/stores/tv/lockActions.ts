import { persistScreenLock, restoreScreenLock } from '../../services/deviceControl/screenLockPersistence';
import { getCurrentTime, serverClock } from '../../services/serverClock';
import { holdsLogin } from './login/session';
import type { LockActions, TVStoreApi } from './state';

/** The remote screen lock. Locking ends the look-outs for a new playlist; unlocking wants the newest at once. */
export function createLockActions(store: TVStoreApi): LockActions {
  /** The disk may tell of a lock later than the server tells of its end. */
  let isRestoring = false;
  return {
    applyScreenLock(locked) {
      const { isScreenLocked, stopMediaSyncScheduler, startMediaSyncScheduler, refreshMediasNow } =
        store.getState();
      // An order of the last owner may come late, and a lock would hide the code from the next one.
      if ((isScreenLocked === locked && !isRestoring) || !holdsLogin(store.getState())) return;
      void persistScreenLock(locked, getCurrentTime());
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
      // By the television's own date, a lock of a wrong year could last for years, or not at all.
      isRestoring = true;
      await serverClock.loaded;
      const { locked } = await restoreScreenLock(getCurrentTime());
      isRestoring = false;
      // While the disk answered, the screen may have been removed.
      if (locked && holdsLogin(store.getState())) store.setState({ isScreenLocked: true });
    },
  };
}
