import { device } from '../../platform';

/** The radio is heard also while somebody looks at the system's settings, where ordinary timers stand still. */
export const pause = (ms: number): Promise<void> =>
  new Promise((resolve) => void device.timers.after(ms, resolve));
