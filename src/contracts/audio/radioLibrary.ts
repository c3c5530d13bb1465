// Music and spots for the radio, and saved programmes of them.

import {
  boolean,
  integer,
  list,
  matching,
  nullish,
  number,
  object,
  optional,
  text,
  withDefault,
} from '../json';
import { RadioTvAudioRuleSchema, RadioTvConfigUpdateSchema } from './screenRadio';

export const RadioAudioSchema = object(() => ({
  createdAt: nullish(text()),
  durationMs: nullish(integer()),
  errorReason: nullish(text()),
  id: text(),
  loudnessLufs: nullish(number()),
  origin: withDefault(text(), 'upload'),
  owner: text(),
  sizeBytes: nullish(integer()),
  status: text(),
  title: text(),
  typeSlug: text(),
  url: nullish(text()),
}));

export const RadioAudioPreviewUrlSchema = object(() => ({
  /** signed anew for every request */
  url: text(),
}));

export const RadioAudioTvRefSchema = object(() => ({
  id: text(),
  name: nullish(text()),
}));

export const RadioAudioTypeSchema = object(() => ({
  active: withDefault(boolean(), true),
  color: nullish(text()),
  isSystem: withDefault(boolean(), false),
  label: text(),
  slug: text(),
  sortOrder: withDefault(integer(), 0),
}));

export const RadioAudioTypeCreateSchema = object(() => ({
  color: nullish(text()),
  label: text({ min: 1, max: 64 }),
  slug: matching(/^[a-z][a-z0-9_]*$/, { min: 2, max: 32 }),
  sortOrder: withDefault(integer(), 0),
}));

export const RadioAudioTypeUpdateSchema = object(() => ({
  active: nullish(boolean()),
  color: nullish(text()),
  label: nullish(text({ max: 64 })),
  sortOrder: nullish(integer()),
}));

export const RadioAudioUpdateSchema = object(() => ({
  title: nullish(text({ max: 120 })),
  typeSlug: nullish(text()),
}));

/** The screens that would lose this audio. */
export const RadioAudioUsageSchema = object(() => ({
  audioId: text(),
  tvIds: optional(list(text())),
  tvs: optional(list(RadioAudioTvRefSchema)),
}));

/** A screen's radio settings and grid, kept to be applied to other screens. */
export const RadioPlaylistSchema = object(() => ({
  audios: optional(list(RadioTvAudioRuleSchema, { max: 100 })),
  config: RadioTvConfigUpdateSchema,
  createdAt: nullish(text()),
  id: text(),
  name: text(),
  updatedAt: nullish(text()),
}));

export const RadioPlaylistApplySchema = object(() => ({
  tvId: text(),
}));

export const RadioPlaylistCreateSchema = object(() => ({
  audios: optional(list(RadioTvAudioRuleSchema, { max: 100 })),
  config: RadioTvConfigUpdateSchema,
  name: text({ min: 1, max: 120 }),
}));

export const RadioPlaylistUpdateSchema = object(() => ({
  audios: nullish(list(RadioTvAudioRuleSchema, { max: 100 })),
  config: nullish(RadioTvConfigUpdateSchema),
  name: nullish(text({ min: 1, max: 120 })),
}));

/** What the analysis of an audio found out, for smooth transitions. */
export const RadioProcessingCallbackSchema = object(() => ({
  audio_id: text(),
  /** screens download the file again when it changes */
  checksum: nullish(text()),
  duration_ms: nullish(integer()),
  /** decibels along the last seconds */
  energy_end: nullish(list(number())),
  /** decibels along the first seconds */
  energy_start: nullish(list(number())),
  error_reason: nullish(text()),
  loudness_lufs: nullish(number()),
  size_bytes: nullish(integer()),
  status: text(),
  true_peak_db: nullish(number()),
  url: nullish(text()),
}));

export const RadioQuotaSchema = object(() => ({
  fileCount: withDefault(integer(), 0),
  limitBytes: withDefault(integer(), 0),
  usedBytes: withDefault(integer(), 0),
}));
