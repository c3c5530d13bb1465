import type { RadioAudioEntry, RadioConfig } from '../programme';

/** Every other type is a spot. */
export const SONG_TYPE = 'musica';

/** "HH:MM" each; one that ends before it starts goes over midnight. */
export interface TimeWindow {
  start: string;
  end: string;
}

export interface SilenceWindow extends TimeWindow {
  /** From 0 for Monday; none means every day. */
  weekdays: readonly number[];
}

type SpotFrequency = { everyMinutes: number } | { everyNSongs: number };

export interface RadioScheduleEntry {
  audioId: string;
  typeSlug: string;
  enabled: boolean;
  frequency: SpotFrequency | null;
  dateStart: string | null;
  dateEnd: string | null;
  weekdays: readonly number[];
  timeWindows: readonly TimeWindow[];
  linkedMediaId: string | null;
}

/** When what plays. */
export interface RadioSchedule {
  enabled: boolean;
  silenceWindows: readonly SilenceWindow[];
  audios: readonly RadioScheduleEntry[];
  duckingEnabled: boolean;
  duckingIntensity: string;
}

export function buildSchedule(config: RadioConfig | null, audios: readonly RadioAudioEntry[]): RadioSchedule {
  return {
    enabled: config?.enabled ?? false,
    silenceWindows: (config?.silenceWindows ?? []).map(({ weekdays, start, end }) => ({
      weekdays: weekdays ?? [],
      start,
      end,
    })),
    audios: config ? audios.map(toScheduleEntry) : [],
    duckingEnabled: config?.ducking?.enabled ?? false,
    duckingIntensity: config?.ducking?.intensity ?? 'medium',
  };
}

/** The songs that may ever play. */
export function musicIds(audios: readonly Pick<RadioAudioEntry, 'id' | 'typeSlug' | 'enabled'>[]): string[] {
  return audios.filter(({ typeSlug, enabled }) => enabled && typeSlug === SONG_TYPE).map(({ id }) => id);
}

/** Equal for equal audios, in whatever order they are listed. */
export function audioSetKey(audios: readonly Pick<RadioAudioEntry, 'id'>[]): string {
  return audios
    .map(({ id }) => id)
    .sort()
    .join(',');
}

function toScheduleEntry(audio: RadioAudioEntry): RadioScheduleEntry {
  const { id, typeSlug, enabled, dateStart, dateEnd, weekdays, timeWindows, linkedMediaId } = audio;
  return {
    audioId: id,
    typeSlug,
    enabled,
    frequency: frequencyOf(audio),
    dateStart: dateStart?.trim() ?? null,
    dateEnd: dateEnd?.trim() ?? null,
    weekdays: weekdays ?? [],
    timeWindows: timeWindows ?? [],
    linkedMediaId: linkedMediaId ?? null,
  };
}

function frequencyOf({ frequency }: RadioAudioEntry): SpotFrequency | null {
  const { everyMinutes, everyNSongs } = frequency ?? {};
  if (typeof everyMinutes === 'number') return { everyMinutes };
  return typeof everyNSongs === 'number' ? { everyNSongs } : null;
}
