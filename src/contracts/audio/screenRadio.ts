// What the radio of one screen plays, and when.

import { boolean, integer, list, nullish, number, object, optional, text, withDefault } from '../json';

/** How much the video's sound gives way to the radio. */
export const DuckingSchema = object(() => ({
  enabled: withDefault(boolean(), true),
  /** "soft", "medium" or "strong" */
  intensity: withDefault(text(), 'medium'),
}));

/** A spot comes every so many minutes or songs; only one of the two is set. */
export const FrequencySchema = object(() => ({
  everyMinutes: nullish(integer({ min: 5, max: 240 })),
  everyNSongs: nullish(integer({ min: 1, max: 20 })),
}));

export const RadioTvAudioRuleSchema = object(() => ({
  audioId: text(),
  /** the last day on which it plays */
  dateEnd: nullish(text()),
  dateStart: nullish(text()),
  enabled: withDefault(boolean(), true),
  frequency: nullish(FrequencySchema),
  /** the spot plays whenever this media is shown */
  linkedMediaId: nullish(text()),
  orderHint: withDefault(integer(), 0),
  /** none means all day */
  timeWindows: optional(list(TimeWindowSchema)),
  /** "musica" is music, all else a spot */
  typeSlug: text(),
  /** from 0 for Monday; none means every day */
  weekdays: optional(list(integer())),
}));

export const RadioTvAudiosUpdateSchema = object(() => ({
  audios: optional(list(RadioTvAudioRuleSchema, { max: 100 })),
}));

export const RadioTvConfigSchema = object(() => ({
  appliedPlaylistId: nullish(text()),
  ducking: optional(DuckingSchema),
  enabled: withDefault(boolean(), false),
  radioVolume: withDefault(number({ min: 0, max: 1 }), 0.8),
  silenceWindows: optional(list(SilenceWindowSchema)),
  version: nullish(text()),
}));

export const RadioTvConfigUpdateSchema = object(() => ({
  ducking: optional(DuckingSchema),
  enabled: boolean(),
  radioVolume: withDefault(number({ min: 0, max: 1 }), 0.8),
  silenceWindows: optional(list(SilenceWindowSchema)),
}));

/** The radio is silent from start up to end, past midnight when end comes first. */
export const SilenceWindowSchema = object(() => ({
  end: text(),
  start: text(),
  /** from 0 for Monday; none means every day */
  weekdays: optional(list(integer())),
}));

export const TimeWindowSchema = object(() => ({
  end: text(),
  start: text(),
}));
