/** The nightly restart of the logic. Nothing schedules one yet. */
export interface ScheduledReloadState {
  /** It waits for the end of an item. */
  isPendingReload: boolean;
}

export const getScheduledReloadState = (): ScheduledReloadState => ({ isPendingReload: false });

export const shouldTriggerReload = (): boolean => false;

/** Never rejects. When it returns, the logic runs on. */
export async function triggerScheduledReload(): Promise<void> {}
