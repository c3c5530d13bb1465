import { create } from 'zustand';

import { windowKeyFor, type ReloadWindow } from './reloadWindow';

/** How far the nightly restart is, for whoever shows it. */
export interface ScheduledReloadState extends ReloadWindow {
  isEnabled: boolean;
  /** The window has begun, and the restart waits for the end of an item. */
  isPendingReload: boolean;
  /** Milliseconds since the epoch. */
  lastReloadTimestamp: number | null;
  /** The last night whose restart was tried. */
  lastCompletedWindowKey: string | null;
  fallbackTimeoutMs: number;
  reloadReason: string | null;
}

export const createScheduledReloadStore = () =>
  create<ScheduledReloadState>()(() => ({
    isEnabled: true,
    isPendingReload: false,
    lastReloadTimestamp: null,
    lastCompletedWindowKey: null,
    reloadWindowStart: 3,
    reloadWindowEnd: 3.5,
    // A little less than the window, whose end would else take the last chance of a playlist without ends of items.
    fallbackTimeoutMs: 29.5 * 60_000,
    reloadReason: null,
  }));

export const useScheduledReloadStore = createScheduledReloadStore();

export const { getState: getScheduledReloadState, setState: setScheduledReloadState } =
  useScheduledReloadStore;

/** @public For a view of the nightly restart. */
export const selectIsScheduledReloadPending = (state: ScheduledReloadState) => state.isPendingReload;
/** @public */
export const selectIsScheduledReloadEnabled = (state: ScheduledReloadState) => state.isEnabled;

/** @public */
export const hasReloadedThisWindow = (date: Date): boolean =>
  getScheduledReloadState().lastCompletedWindowKey === windowKeyFor(date);
