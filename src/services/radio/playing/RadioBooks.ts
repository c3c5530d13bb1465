import { uptimeMs } from '../../../lib/Stopwatch';
import { isSong, type RadioControllerState, reshuffle } from '../schedule/radioDecisions';
import type { RadioSchedule, RadioScheduleEntry } from '../schedule/RadioSchedule';

const MINUTE_MS = 60_000;

/** Remembers what has played and what was seen, which the rules read to say what comes next. */
export class RadioBooks {
  readonly state: RadioControllerState = {
    lastPlayedAtMs: {},
    songsSinceInterleave: {},
    shuffleQueue: [],
    lastWasInterleave: false,
    currentAppearanceToken: null,
    narrationAppearance: {},
  };
  private wasInSilence = true;
  private lastVisibleMediaId: string | null = null;
  private appearances = 0;

  constructor(
    /** The one heard last. */
    public lastSongId: string | null = null,
  ) {}

  enterSilence(): void {
    this.wasInSilence = true;
    this.state.lastWasInterleave = false;
  }

  /**
   * People who come back to music hear some of it before the announcements that became due meanwhile, and a new
   * announcement waits its time, too. Tells whether there was any to put off.
   */
  putOffSpots({ audios }: RadioSchedule): boolean {
    const { wasInSilence } = this;
    this.wasInSilence = false;
    const { lastPlayedAtMs } = this.state;
    const now = uptimeMs();
    const early = audios.filter((entry) => {
      const pauseMs = pauseOf(entry);
      const last = lastPlayedAtMs[entry.audioId];
      return pauseMs !== null && (last === undefined || (wasInSilence && now - last >= pauseMs));
    });
    for (const { audioId } of early) lastPlayedAtMs[audioId] = now;
    return early.length > 0;
  }

  /** Each time that an item comes on the screen is an appearance of its own. */
  see(mediaId: string | null): void {
    if (mediaId === this.lastVisibleMediaId) return;
    this.lastVisibleMediaId = mediaId;
    this.appearances += 1;
    this.state.currentAppearanceToken = mediaId === null ? null : `${mediaId}#${this.appearances}`;
  }

  /**
   * The spot has had its turn, heard or not. Gives by how many milliseconds it came too late; null for one without a
   * time to keep.
   */
  closeSpot(entry: RadioScheduleEntry, startedAt: number, appearance: string | null): number | null {
    const { audioId, linkedMediaId } = entry;
    const { lastPlayedAtMs, songsSinceInterleave, narrationAppearance } = this.state;
    const last = lastPlayedAtMs[audioId];
    const pauseMs = pauseOf(entry);
    lastPlayedAtMs[audioId] = startedAt;
    songsSinceInterleave[audioId] = 0;
    if (linkedMediaId !== null && appearance !== null) narrationAppearance[audioId] = appearance;
    return last === undefined || pauseMs === null ? null : startedAt - last - pauseMs;
  }

  closeSong(songId: string, schedule: RadioSchedule): void {
    const { songsSinceInterleave } = this.state;
    for (const entry of schedule.audios) {
      if (isSong(entry)) continue;
      songsSinceInterleave[entry.audioId] = (songsSinceInterleave[entry.audioId] ?? 0) + 1;
    }
    this.state.lastWasInterleave = false;
    this.lastSongId = songId;
    this.advanceShuffle(songId, schedule);
  }

  advanceShuffle(songId: string, schedule: RadioSchedule): void {
    this.state.shuffleQueue = this.state.shuffleQueue.filter((id) => id !== songId);
    if (this.state.shuffleQueue.length === 0) this.refill(schedule);
  }

  refill({ audios }: RadioSchedule): void {
    this.reshuffleFrom(
      audios.filter((entry) => entry.enabled && isSong(entry)).map(({ audioId }) => audioId),
    );
  }

  /** The song heard last comes last, so that it never follows itself while another may play. */
  reshuffleFrom(songIds: readonly string[], random?: () => number): void {
    const shuffled = reshuffle(songIds, random);
    const isLast = (id: string) => id === this.lastSongId;
    this.state.shuffleQueue = [...shuffled.filter((id) => !isLast(id)), ...shuffled.filter(isLast)];
  }
}

/** Null for what isn't counted in minutes. */
function pauseOf(entry: RadioScheduleEntry): number | null {
  const { frequency } = entry;
  if (isSong(entry) || !frequency || !('everyMinutes' in frequency)) return null;
  return frequency.everyMinutes * MINUTE_MS;
}
