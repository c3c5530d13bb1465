import { COLORS } from '../../constants/colorPalettes';
import { PAIRING_CODE_TTL_SECONDS } from '../../constants/timingConstants';

/** In seconds left: from here on the bar warns, and then alarms. */
export const PROGRESS_WARNING_THRESHOLD_S = 60;
export const PROGRESS_DANGER_THRESHOLD_S = 30;

export function pairingProgressPercent(seconds: number): number {
  return Math.min(Math.max((seconds / PAIRING_CODE_TTL_SECONDS) * 100, 0), 100);
}

export function pairingProgressColor(seconds: number): string {
  if (seconds > PROGRESS_WARNING_THRESHOLD_S) return COLORS.SUCCESS;
  return seconds > PROGRESS_DANGER_THRESHOLD_S ? COLORS.WARNING : COLORS.ERROR;
}
