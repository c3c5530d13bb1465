/** What the radio plays next. Pure: the controller keeps the books, and these rules read them. */
import { type WallTime, wallTime } from '../../../lib/wallTime';
import { parseDateCached } from '../../media/parseDateCached';
import {
  type RadioSchedule,
  type RadioScheduleEntry,
  type SilenceWindow,
  SONG_TYPE,
  type TimeWindow,
} from './RadioSchedule';

export interface RadioControllerState {
  /** When each audio last played, on the clock that can't be set. */
  lastPlayedAtMs: Record<string, number>;
  /** By spot: how many songs have played since it did, or since the radio started. */
  songsSinceInterleave: Record<string, number>;
  /** Songs still to play before all are shuffled anew. */
  shuffleQueue: readonly string[];
  /** The last thing that played was a spot. */
  lastWasInterleave: boolean;
  /** Names the present showing of the item on the screen; null while there is none. */
  currentAppearanceToken: string | null;
  /** By spot: the showing during which it last played. */
  narrationAppearance: Record<string, string>;
}

export type RadioNextAction = { action: 'silence' } | { action: 'interleave' | 'music'; audioId: string };

export interface Surroundings {
  /** On the clock that can't be set, which measures the pauses between spots. */
  uptimeMs: number;
  currentVisualMediaId?: string | null;
}

const PRIORITIES: Readonly<Record<string, number>> = { aviso: 2, promocao: 1 };
const MINUTE_MS = 60_000;
const PLAIN_DATE = /^\d{4}-\d{2}-\d{2}$/;
/** A plain date ends with its last millisecond. */
const REST_OF_DAY_MS = 86_399_999;

/** `now` is the server's time. */
export function nextAction(
  schedule: RadioSchedule,
  state: RadioControllerState,
  now: number,
  timeZone: string,
  { uptimeMs, currentVisualMediaId = null }: Surroundings,
): RadioNextAction {
  if (!schedule.enabled) return { action: 'silence' };
  const local = toLocalParts(now, timeZone);
  if (schedule.silenceWindows.some((window) => isSilenceActive(window, local))) return { action: 'silence' };

  const eligible = schedule.audios.filter((entry) => isEligible(entry, now, local));
  const songs = eligible.filter(isSong);
  const spots = eligible
    .filter(
      (entry) =>
        !isSong(entry) &&
        interleaveDue(entry, state, uptimeMs) &&
        linkedMediaGate(entry, state, currentVisualMediaId),
    )
    .sort((a, b) => priorityOf(b) - priorityOf(a) || lastPlayed(a, state) - lastPlayed(b, state));

  const [firstSong] = songs;
  if (!firstSong) {
    const linked = spots.find(({ linkedMediaId }) => linkedMediaId !== null);
    return linked ? { action: 'interleave', audioId: linked.audioId } : { action: 'silence' };
  }
  const [spot] = spots;
  if (spot && !state.lastWasInterleave) return { action: 'interleave', audioId: spot.audioId };
  const songIds = new Set(songs.map(({ audioId }) => audioId));
  const queued = state.shuffleQueue.find((id) => songIds.has(id));
  return { action: 'music', audioId: queued ?? firstSong.audioId };
}

export const isSong = ({ typeSlug }: RadioScheduleEntry): boolean => typeSlug === SONG_TYPE;

/** Whether its own rules let it play now. */
export function isEligible(
  { enabled, dateStart, dateEnd, weekdays, timeWindows }: RadioScheduleEntry,
  now: number,
  local: WallTime,
): boolean {
  return (
    enabled &&
    // A text that can't be read gives NaN, and sets no bound.
    !(now < parseDateCached(dateStart ?? '')) &&
    !(now > endOf(dateEnd ?? '')) &&
    isOnDay(weekdays, local) &&
    (timeWindows.length === 0 || timeWindows.some((window) => contains(window, local)))
  );
}

/** A spot that is tied to an item of the playlist plays once each time that people see the item. */
export function linkedMediaGate(
  { audioId, linkedMediaId }: RadioScheduleEntry,
  { currentAppearanceToken, narrationAppearance }: RadioControllerState,
  visibleMediaId: string | null,
): boolean {
  if (linkedMediaId === null) return true;
  if (visibleMediaId !== linkedMediaId) return false;
  return narrationAppearance[audioId] !== (currentAppearanceToken ?? `${visibleMediaId}#0`);
}

export function reshuffle(ids: readonly string[], random: () => number = Math.random): string[] {
  const shuffled = [...ids];
  for (let i = shuffled.length - 1; i > 0; i -= 1) {
    const j = Math.floor(random() * (i + 1));
    const moved = shuffled.splice(i, 1, ...shuffled.slice(j, j + 1));
    shuffled.splice(j, 1, ...moved);
  }
  return shuffled;
}

export const toLocalParts = (ms: number, timeZone: string): WallTime & { dateMs: number } => ({
  ...wallTime(ms, timeZone),
  dateMs: ms,
});

function interleaveDue(
  { audioId, frequency, linkedMediaId }: RadioScheduleEntry,
  { lastPlayedAtMs, songsSinceInterleave }: RadioControllerState,
  uptimeMs: number,
): boolean {
  if (!frequency) return linkedMediaId !== null;
  if ('everyNSongs' in frequency) return (songsSinceInterleave[audioId] ?? 0) >= frequency.everyNSongs;
  const last = lastPlayedAtMs[audioId];
  return last === undefined || uptimeMs - last >= frequency.everyMinutes * MINUTE_MS;
}

const priorityOf = ({ typeSlug }: RadioScheduleEntry): number => PRIORITIES[typeSlug] ?? 0;

const lastPlayed = ({ audioId }: RadioScheduleEntry, { lastPlayedAtMs }: RadioControllerState): number =>
  lastPlayedAtMs[audioId] ?? 0;

function endOf(text: string): number {
  return parseDateCached(text) + (PLAIN_DATE.test(text) ? REST_OF_DAY_MS : 0);
}

const isSilenceActive = (window: SilenceWindow, local: WallTime): boolean =>
  isOnDay(window.weekdays, local) && contains(window, local);

const isOnDay = (weekdays: readonly number[], { weekday }: WallTime): boolean =>
  weekdays.length === 0 || weekdays.includes(weekday);

/** Never with a bound that can't be read, which gives NaN. */
function contains({ start, end }: TimeWindow, { minutes }: WallTime): boolean {
  const from = minuteOf(start);
  const to = minuteOf(end);
  return from > to ? minutes >= from || minutes < to : minutes >= from && minutes < to;
}

/** Some databases add the seconds. */
function minuteOf(text: string): number {
  const [, hours, minutes] = /^\s*([01]?\d|2[0-4]):([0-5]\d)(?::\d{2})?\s*$/.exec(text) ?? [];
  return Number(hours) * 60 + Number(minutes);
}
