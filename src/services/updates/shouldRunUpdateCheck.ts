import type { UpdateStatus } from './updateStatus';

/** Little less than the poll's period, so that a tick that comes a bit early still counts. */
export const MIN_CHECK_INTERVAL_MS = 25_000;

/** Times are in uptime. */
export function shouldRunUpdateCheck(
  reason: 'immediate' | 'interval',
  now: number,
  lastCheckAt: number,
  state: Pick<UpdateStatus, 'isCheckingForUpdate' | 'isDownloading' | 'isEnabled'>,
): boolean {
  if (reason === 'interval' && now - lastCheckAt < MIN_CHECK_INTERVAL_MS) return false;
  return state.isEnabled && !state.isCheckingForUpdate && !state.isDownloading;
}
