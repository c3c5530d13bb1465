// How much the radio is used.

import { anything, integer, list, map, nullish, object, optional, text, withDefault } from '../json';

/**
 * Describes the counts in which radio use is reported, as totals, as points per day and as what
 * one screen sends in. Counters fall back to 0, while identifying texts such as day, tvId and
 * audioId have no default and have to be present. Field lists are passed as functions, so a schema
 * can name another that is declared further down.
 */
export const RadioAdoptionMetricsSchema = object(() => ({
  activeTvs: withDefault(integer(), 0),
  activeUsers: withDefault(integer(), 0),
  audiosFailed: withDefault(integer(), 0),
  audiosProcessed: withDefault(integer(), 0),
  configUpdates: withDefault(integer(), 0),
}));

export const RadioAdoptionPointSchema = object(() => ({
  activeTvs: withDefault(integer(), 0),
  activeUsers: withDefault(integer(), 0),
  day: text(),
}));

/** What one screen played since its last report. */
export const RadioPlaybackDeltaSchema = object(() => ({
  day: text(),
  interleaves: withDefault(integer({ min: 0 }), 0),
  onAirSec: withDefault(integer({ min: 0 }), 0),
  perAudio: optional(list(map(anything()))),
  plays: withDefault(integer({ min: 0 }), 0),
  /** the player gave up and was started again */
  restarts: withDefault(integer({ min: 0 }), 0),
  silenceSec: withDefault(integer({ min: 0 }), 0),
  skips: withDefault(integer({ min: 0 }), 0),
  tvId: text(),
}));

/**
 * Has the counters of the playback delta but neither tvId nor perAudio, and its integers carry no
 * lower bound of 0.
 */
export const RadioPlaybackPointSchema = object(() => ({
  day: text(),
  interleaves: withDefault(integer(), 0),
  onAirSec: withDefault(integer(), 0),
  plays: withDefault(integer(), 0),
  restarts: withDefault(integer(), 0),
  silenceSec: withDefault(integer(), 0),
  skips: withDefault(integer(), 0),
}));

/**
 * totals reuses the shape of a daily point and is not optional, so it needs a day of its own even
 * when series and topAudios are left out.
 */
export const RadioPlaybackSummarySchema = object(() => ({
  series: optional(list(RadioPlaybackPointSchema)),
  topAudios: optional(list(RadioTopAudioSchema)),
  totals: RadioPlaybackPointSchema,
}));

export const RadioTopAudioSchema = object(() => ({
  audioId: text(),
  onAirSec: withDefault(integer(), 0),
  plays: withDefault(integer(), 0),
  title: nullish(text()),
}));
