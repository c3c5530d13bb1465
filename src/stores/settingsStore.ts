import { create } from 'zustand';
import { subscribeWithSelector } from 'zustand/middleware';

import { serverClock, type ServerTimeStatus } from '../services/serverClock';

interface SettingsStore extends ServerTimeStatus {
  /** Never rejects. */
  fetchServerTime(): Promise<void>;
  reset(): void;
}

/** The server's clock for who shows it, or warns of a television whose own is wrong. */
export const useSettingsStore = create<SettingsStore>()(
  subscribeWithSelector(() => ({
    ...serverClock.status,
    fetchServerTime: serverClock.fetchServerTime,
    reset: serverClock.reset,
  })),
);

serverClock.onStatus((status) => useSettingsStore.setState(status));
