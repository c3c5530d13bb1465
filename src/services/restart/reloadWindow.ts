/** When the nightly restart is due, all in the television's local time. */

export interface ReloadWindow {
  /** In hours since midnight, which can be fractions. */
  reloadWindowStart: number;
  /** Excluded. */
  reloadWindowEnd: number;
}

export const fractionalHour = (date: Date): number =>
  date.getHours() + date.getMinutes() / 60 + date.getSeconds() / 3600 + date.getMilliseconds() / 3_600_000;

export function localDateKey(date: Date): string {
  const twoDigits = (value: number) => String(value).padStart(2, '0');
  return [date.getFullYear(), twoDigits(date.getMonth() + 1), twoDigits(date.getDate())].join('-');
}

/** Names the night: there is one restart for each. */
export const windowKeyFor = localDateKey;

export function isInReloadWindow(date: Date, { reloadWindowStart, reloadWindowEnd }: ReloadWindow): boolean {
  // Both ends as moments: in the night in which the clock skips the window, it comes right after the gap.
  const at = (hours: number) =>
    new Date(date.getFullYear(), date.getMonth(), date.getDate(), 0, hours * 60).getTime();
  const now = date.getTime();
  return now >= at(reloadWindowStart) && now < at(reloadWindowEnd);
}

export interface ReloadFacts {
  inWindow: boolean;
  isPendingReload: boolean;
  windowKey: string;
  lastCompletedWindowKey: string | null;
}

export const shouldPendReload = (facts: ReloadFacts): boolean =>
  facts.inWindow && !facts.isPendingReload && facts.lastCompletedWindowKey !== facts.windowKey;
