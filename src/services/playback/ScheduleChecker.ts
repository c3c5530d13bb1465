import { getLogger } from '../logging/getLogger';
import type { Media } from '../media/Media';
import { parseDateCached } from '../media/parseDateCached';
import { getCurrentTime, type ServerClock, serverClock } from '../serverClock';

const log = getLogger('schedule-checker');

/** Weekdays have no boundary of their own here, and a clock may be corrected by less than anybody is told. */
const CHECK_PERIOD_MS = 30_000;

/** How long until the next item begins or ends; null when none does. */
export function getNextScheduleChange(medias: readonly Media[], now = getCurrentTime()): number | null {
  let next = Infinity;
  for (const { scheduleStart, scheduleEnd, expiresAt } of medias) {
    for (const boundary of [scheduleStart, scheduleEnd, expiresAt]) {
      const wait = boundary ? parseDateCached(boundary) - now : NaN;
      if (wait > 0 && wait < next) next = wait;
    }
  }
  return next === Infinity ? null : next;
}

/** Has the playlist looked at again when the schedule of an item begins or ends, by the server's clock. */
export class ScheduleChecker {
  private timer: ReturnType<typeof setTimeout> | undefined;
  private readonly stopListening: () => void;

  constructor(
    private readonly check: () => void,
    clock: Pick<ServerClock, 'onJump'> = serverClock,
  ) {
    this.stopListening = clock.onJump(check);
  }

  /** To be called after each look at the playlist. */
  arm(medias: readonly Media[]): void {
    clearTimeout(this.timer);
    if (medias.length === 0) return;
    const next = getNextScheduleChange(medias);
    const wait = Math.min(next ?? Infinity, CHECK_PERIOD_MS);
    if (next === wait) log.debug('Precise timer scheduled', { next });
    this.timer = setTimeout(this.check, wait);
  }

  dispose(): void {
    clearTimeout(this.timer);
    this.stopListening();
  }
}
