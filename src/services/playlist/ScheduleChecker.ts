import { getLogger } from '../logging/getLogger';
import type { Media } from '../media/Media';
import { parseDateCached } from '../media/parseDateCached';
import { ensureServerTimeSync, getCurrentTime, type ServerClock, serverClock } from '../serverClock';
import type { PlaylistStateManager } from './PlaylistStateManager';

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
    private readonly playlist: Pick<PlaylistStateManager, 'medias' | 'rawMedias'>,
    /** Looks at the playlist, and arms the next check. */
    private readonly recalculate: () => void,
    private readonly onCheck: (before: readonly Media[]) => void,
    clock: Pick<ServerClock, 'onJump'> = serverClock,
  ) {
    this.stopListening = clock.onJump(() => this.check());
  }

  /** To be called after each look at the playlist. */
  arm(): void {
    const { medias, rawMedias } = this.playlist;
    const isRunning = this.timer !== undefined;
    this.stop();
    if (rawMedias.length === 0) return;
    if (!isRunning) {
      const counts = { activeCount: medias.length, rawCount: rawMedias.length };
      log.info('Schedule checker started', { intervalMs: CHECK_PERIOD_MS, ...counts });
    }
    const next = getNextScheduleChange(rawMedias);
    const wait = Math.min(next ?? Infinity, CHECK_PERIOD_MS);
    if (next === wait) log.debug('Precise timer scheduled', { next });
    this.timer = setTimeout(() => this.check(), wait);
  }

  dispose(): void {
    this.stop();
    this.stopListening();
  }

  private check(): void {
    const { medias: before } = this.playlist;
    ensureServerTimeSync();
    this.recalculate();
    this.logChange(before);
    this.onCheck(before);
  }

  private logChange(before: readonly Media[]): void {
    const { medias } = this.playlist;
    const hasNewEntries = hasOthersThan(before, medias);
    const hasRemovals = hasOthersThan(medias, before);
    if (!hasNewEntries && !hasRemovals) return;
    log.info('Schedule boundary change detected', {
      previousCount: before.length,
      currentCount: medias.length,
      hasNewEntries,
      hasRemovals,
      checkedAt: new Date(getCurrentTime()).toISOString(),
    });
  }

  private stop(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
  }
}

/** Whether `medias` has an item that isn't among the known ones. */
function hasOthersThan(known: readonly Media[], medias: readonly Media[]): boolean {
  const ids = new Set(known.map(({ id }) => id));
  return medias.some(({ id }) => !ids.has(id));
}
