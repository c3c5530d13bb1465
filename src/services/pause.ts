import { device } from '../platform';

/** Ends also while something lies in front of the player, where ordinary timers stand still. */
export const pause = (ms: number): Promise<void> =>
  new Promise((resolve) => void device.timers.after(ms, resolve));
