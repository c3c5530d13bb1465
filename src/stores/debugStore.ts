import { create } from 'zustand';
import { createJSONStorage, persist } from 'zustand/middleware';

import { guarded } from '../lib/guarded';
import { Stopwatch } from '../lib/Stopwatch';
import { device } from '../platform';
import { getLogger } from '../services/logging/getLogger';
import { DEVICE_KEYS } from '../services/persistence/storedKeys';

const log = getLogger('debug-store');

/** One press of the remote control's keys can arrive twice. */
const COOLDOWN_MS = 2_000;

export interface DebugStore {
  showConnectionStatus: boolean;
  toggleConnectionStatus(): void;
  setShowConnectionStatus(show: boolean): void;
  reset(): void;
}

const sinceToggle = new Stopwatch();

/** What a technician has switched on to see what is wrong. It outlives crashes, and no night. */
export const useDebugStore = create<DebugStore>()(
  persist(
    (set, get) => ({
      showConnectionStatus: false,

      toggleConnectionStatus() {
        if (sinceToggle.isWithin(COOLDOWN_MS)) {
          log.debug('Toggle cooldown active', { timeSinceLastToggle: sinceToggle.elapsedMs });
          return;
        }
        sinceToggle.start();
        const previousValue = get().showConnectionStatus;
        log.info('Connection status bar toggled', { previousValue, newValue: !previousValue });
        set({ showConnectionStatus: !previousValue });
      },

      setShowConnectionStatus(show) {
        log.info('Connection status bar set', { show });
        set({ showConnectionStatus: show });
      },

      reset() {
        log.info('Resetting debug store');
        sinceToggle.reset();
        set({ showConnectionStatus: false });
      },
    }),
    {
      name: DEVICE_KEYS.DEBUG,
      storage: createJSONStorage(() => ({
        getItem: (name) => device.storage.get(name),
        // Nobody waits for it, and a rejection that nobody hears would restart the player.
        setItem: (name, text) =>
          guarded(log.warn, 'Barra de depuração não gravada', () => device.storage.set(name, text)),
        removeItem: (name) => device.storage.remove(name),
      })),
      partialize: ({ showConnectionStatus }) => ({ showConnectionStatus }),
    },
  ),
);

export const selectShowConnectionStatus = (state: DebugStore) => state.showConnectionStatus;
export const selectToggleConnectionStatus = (state: DebugStore) => state.toggleConnectionStatus;
export const selectSetShowConnectionStatus = (state: DebugStore) => state.setShowConnectionStatus;
