// Saved playlists, and their use on screens.

import { ApiResponseBaseSchema } from '../answers';
import {
  boolean,
  dateTime,
  integer,
  list,
  nullish,
  number,
  object,
  oneOf,
  optional,
  strictObject,
  text,
  withDefault,
} from '../json';

/**
 * An absent isActive becomes true during validation, so code after it can rely on a boolean. The
 * order of each item is checked alone: two items may both hold 1 as far as this schema goes.
 */
export const PlaylistMediaItemSchema = object(() => ({
  /** seconds in this playlist, in place of the media's own */
  duration: nullish(integer({ min: 1 })),
  isActive: withDefault(boolean(), true),
  mediaId: text(),
  /** from 1 */
  order: integer({ min: 1 }),
}));

/**
 * Wider than PlaylistMediaItemSchema: the media is named by id instead of mediaId, and
 * displayDuration and order have no lower limit, so 0 passes. Keys that are not listed are shed
 * without an error, even when the request around the item is strict.
 */
export const PlaylistMediaItemInputSchema = object(() => ({
  description: nullish(text()),
  displayDuration: nullish(integer()),
  /** what the user chose, before a narration made it longer */
  displayDurationUser: nullish(integer()),
  downloadAttempt: nullish(integer()),
  downloadCompletedAt: nullish(text()),
  downloadError: nullish(text()),
  downloadErrorCode: nullish(text()),
  downloadFailedAt: nullish(text()),
  downloadIsPermanent: nullish(boolean()),
  downloadMaxAttempts: nullish(integer()),
  downloadStartedAt: nullish(text()),
  downloadStatus: nullish(text()),
  downloadWillRetry: nullish(boolean()),
  duration: nullish(number()),
  expiresAt: nullish(text()),
  filePath: nullish(text()),
  id: text(),
  isActive: nullish(boolean()),
  mimetype: nullish(text()),
  name: nullish(text()),
  order: nullish(integer()),
  scheduleEnd: nullish(text()),
  scheduleStart: nullish(text()),
  size: nullish(integer()),
  thumbnailUrl: nullish(text()),
  type: nullish(text()),
  url: nullish(text()),
}));

/**
 * medias may be left out but not be null, so a reader must handle its absence apart from an empty
 * list. Nothing compares mediaCount with the length of medias. A name of 255 characters passes and
 * one of 256 does not.
 */
export const PlaylistResponseSchema = object(() => ({
  createdAt: dateTime(),
  description: withDefault(text({ max: 1000 }), ''),
  id: text(),
  isActive: withDefault(boolean(), true),
  mediaCount: integer(),
  medias: optional(list(PlaylistMediaItemSchema)),
  name: text({ min: 1, max: 255 }),
  updatedAt: dateTime(),
  userId: text({ min: 1 }),
}));

export const PlaylistStatsSchema = object(() => ({
  recentPlaylists: integer({ min: 0 }),
  totalMediasInPlaylists: integer({ min: 0 }),
  totalPlaylists: integer({ min: 0 }),
}));

/**
 * isCompletePlaylist has three outcomes: true, false, and unknown when it is null or absent.
 * Testing it for falsehood would mix the last two.
 */
export const PlaylistTVInfoSchema = object(() => ({
  /** false when the screen has only a part of it */
  isCompletePlaylist: nullish(boolean()),
  tvId: text({ min: 1 }),
  updatedAt: nullish(text()),
}));

export const PlaylistTVsDataSchema = object(() => ({
  playlistId: text(),
  tvs: list(PlaylistTVInfoSchema),
}));

export const PlaylistTVsResponseSchema = object(() => ({
  ...ApiResponseBaseSchema.fields(),
  data: PlaylistTVsDataSchema,
}));

/** An absent field keeps its value. */
export const PlaylistUpdateSchema = strictObject(() => ({
  description: nullish(text({ max: 1000 })),
  isActive: nullish(boolean()),
  medias: nullish(list(PlaylistMediaItemSchema)),
  name: nullish(text({ min: 1, max: 255 })),
}));

/**
 * mode is required here, while the request may leave it out. Either list of screens may be absent,
 * so neither can be counted without a check.
 */
export const PlaylistsApplyDataSchema = object(() => ({
  appliedToTvs: optional(list(text({ min: 1 }))),
  failedTvs: optional(list(text({ min: 1 }))),
  mode: oneOf('replace', 'add'),
  playlistId: text(),
}));

/**
 * Leaving out mode means "replace", not "add", so a caller that wants to keep what a screen has
 * must say so. An empty tvIds passes.
 */
export const PlaylistsApplyRequestSchema = strictObject(() => ({
  mode: withDefault(oneOf('replace', 'add'), 'replace'),
  playlistId: text(),
  tvIds: list(text({ min: 1 })),
}));

export const PlaylistsApplyResponseSchema = object(() => ({
  ...ApiResponseBaseSchema.fields(),
  data: PlaylistsApplyDataSchema,
}));

/**
 * {} is valid: each list may be absent, though none may be null. The failures carry objects with a
 * reason, while the other lists hold bare ids.
 */
export const PlaylistsBulkDeleteDataSchema = object(() => ({
  /** screens that lost media by it */
  affectedTvs: optional(list(text())),
  alreadyDeleted: optional(list(text())),
  deleted: optional(list(text())),
  failed: optional(list(PlaylistsBulkDeleteFailureItemSchema)),
  succeeded: optional(list(text())),
}));

/**
 * A failure always names its playlist, but the reason may be missing.
 */
export const PlaylistsBulkDeleteFailureItemSchema = object(() => ({
  error: nullish(text()),
  playlistId: text(),
}));

/**
 * At least one id is needed, so an empty list is refused with "Invalid size: Received 0 items".
 * There is no upper limit, and repeated ids are kept.
 */
export const PlaylistsBulkDeleteRequestSchema = strictObject(() => ({
  playlistIds: list(text(), { min: 1 }),
}));

export const PlaylistsBulkDeleteResponseSchema = object(() => ({
  ...ApiResponseBaseSchema.fields(),
  data: PlaylistsBulkDeleteDataSchema,
}));

/**
 * stats is required even when playlists is absent.
 */
export const PlaylistsListDataSchema = object(() => ({
  playlists: optional(list(PlaylistResponseSchema)),
  stats: PlaylistStatsSchema,
}));

export const PlaylistsListResponseSchema = object(() => ({
  ...ApiResponseBaseSchema.fields(),
  data: PlaylistsListDataSchema,
}));
