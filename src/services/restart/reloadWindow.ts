/** When the nightly restart is due, all in the television's local time. */

export interface ReloadWindow {
  /** In hours since midnight, which can be fractions. */
  reloadWindowStart: number;
  /** Excluded. Later than the start: one that goes over midnight never comes. */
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

export function isInReloadWindow(date: Date, window: ReloadWindow): boolean {
  const { start, end } = windowOf(date, window);
  return date >= start && date < end;
}

/** After more, it was most likely the clock that moved: a new television's is set when it first has a network. */
const LONGEST_SLEEP_MS = 30 * 86_400_000;

/** Whether all of the last day's window lay between the two. */
export function hasMissedWindow(left: Date, returned: Date, window: ReloadWindow): boolean {
  const { start, end } = windowOf(returned, window);
  return left < start && returned >= end && returned.getTime() - left.getTime() < LONGEST_SLEEP_MS;
}

/** As moments: in the night in which the clock skips the window, it comes right after the gap. */
function windowOf(date: Date, { reloadWindowStart, reloadWindowEnd }: ReloadWindow) {
  const at = (hours: number) => new Date(date.getFullYear(), date.getMonth(), date.getDate(), 0, hours * 60);
  return { start: at(reloadWindowStart), end: at(reloadWindowEnd) };
}

export interface ReloadFacts {
  inWindow: boolean;
  isPendingReload: boolean;
  windowKey: string;
  lastCompletedWindowKey: string | null;
}

export const shouldPendReload = (facts: ReloadFacts): boolean =>
  facts.inWindow && !facts.isPendingReload && facts.lastCompletedWindowKey !== facts.windowKey;
