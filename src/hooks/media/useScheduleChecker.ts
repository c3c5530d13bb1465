/*
 * Compares the ids that the schedules allow now with those last told or shown, and hands a
 * difference to the callback. One effect notes what is shown; the other looks once at its start
 * and then has a `ScheduleChecker`, armed after each look, call for the next one. Both share
 * `told`, which holds the ids of the last known list.
 */
import { useEffect, useRef } from 'react';

import type { Media } from '../../services/media/Media';
import { isMediaExpired, isMediaInSchedule } from '../../services/media/playability';
import { ScheduleChecker } from '../../services/playlist/ScheduleChecker';
import { getCurrentTime } from '../../services/serverClock';
import { useLatest } from '../useLatest';

export { getNextScheduleChange } from '../../services/playlist/ScheduleChecker';

/**
 * Tells when schedules make a list other than the one that is shown, for a component whose list isn't the playback
 * engine's. `rawMedias` also holds what is to be shown later. The same change is told once.
 */
export function useScheduleChecker(
  activeMedias: readonly Media[],
  onScheduleChange: (inSchedule: readonly Media[], removed: readonly Media[]) => void,
  enabled = true,
  rawMedias: readonly Media[] = activeMedias,
  onTick?: () => void,
): void {
  const latest = useLatest({ activeMedias, rawMedias, onScheduleChange, onTick });
  const told = useRef('');
  const shown = idsOf(activeMedias);
  // Must stand before the effect that looks: effects run in order, so the first look compares with
  // the shown list and not with the ref's initial value.
  useEffect(() => {
    told.current = shown;
  }, [shown]);

  useEffect(() => {
    if (!enabled) return undefined;
    const lists = {
      get medias() {
        return latest.current.activeMedias;
      },
      get rawMedias() {
        return latest.current.rawMedias;
      },
    };
    const look = () => {
      const now = getCurrentTime();
      const inSchedule = lists.rawMedias.filter(
        (media) => isMediaInSchedule(media, now) && !isMediaExpired(media, now),
      );
      const ids = idsOf(inSchedule);
      if (ids !== told.current) {
        // With `a,b` shown and `b,c` in schedule, `b,c` is noted here and `a` is handed over as
        // removed. Later looks find `b,c` again and stay silent, even if the shown list hasn't
        // followed yet.
        told.current = ids;
        const staying = new Set(inSchedule.map(({ id }) => id));
        const removed = lists.medias.filter(({ id }) => !staying.has(id));
        latest.current.onScheduleChange(inSchedule, removed);
      }
      checker.arm();
    };
    const checker = new ScheduleChecker(lists, look, () => latest.current.onTick?.());
    look();
    return () => checker.dispose();
  }, [enabled, latest]);
}

export default useScheduleChecker;

/**
 * Sorted, so that a mere change of order isn't taken for another list. `map` makes a new array, so
 * the sort leaves the caller's list alone.
 */
const idsOf = (medias: readonly Media[]): string =>
  medias
    .map(({ id }) => id)
    .sort()
    .join(',');
