// Which media play on which screens.

import { ApiResponseBaseSchema } from '../answers';
import {
  boolean,
  integer,
  list,
  nullish,
  number,
  object,
  optional,
  strictObject,
  text,
  withDefault,
} from '../json';
import { PlaylistMediaItemInputSchema } from './playlists';

/**
 * Strictness does not reach into the items: an unknown key beside mediaList is refused, but one
 * inside an item is silently shed. The list may be empty, and a reason may have up to 500
 * characters.
 */
export const AdminMediaPlaylistUpdateRequestSchema = strictObject(() => ({
  mediaList: list(PlaylistMediaItemInputSchema),
  reason: nullish(text({ max: 500 })),
}));

/** Replaces everything that the screen plays. */
export const MediaListUpdateRequestSchema = strictObject(() => ({
  mediaList: list(PlaylistMediaItemInputSchema),
}));

export const MediaListUpdateResponseSchema = object(() => ({
  mediaCount: integer({ min: 0 }),
  success: withDefault(boolean(), true),
  tvId: text(),
  updatedAt: text(),
}));

/**
 * TVConfigItemSchema is the last declaration of the file; it is looked up when the first value is
 * checked, not when this line runs.
 */
export const MediaTVConfigsDataSchema = object(() => ({
  mediaId: text(),
  tvConfigs: list(TVConfigItemSchema),
}));

/** The screen already plays this media. */
export const MediaTVConfigsDuplicatePairSchema = object(() => ({
  mediaId: text(),
  mediaName: nullish(text()),
  tvId: text({ min: 1 }),
  tvName: nullish(text()),
}));

/**
 * duplicates may be absent as well as empty, so a reader must treat both as no pairs.
 */
export const MediaTVConfigsDuplicatesDataSchema = object(() => ({
  duplicates: optional(list(MediaTVConfigsDuplicatePairSchema)),
}));

/**
 * Both limits are inclusive: 1 and 500 ids pass, 0 and 501 do not. Each list is measured alone, so
 * 500 media and 500 screens, which make 250000 pairs, are still a valid request.
 */
export const MediaTVConfigsDuplicatesRequestSchema = strictObject(() => ({
  mediaIds: list(text(), { min: 1, max: 500 }),
  tvIds: list(text({ min: 1 }), { min: 1, max: 500 }),
}));

export const MediaTVConfigsDuplicatesResponseSchema = object(() => ({
  ...ApiResponseBaseSchema.fields(),
  data: MediaTVConfigsDuplicatesDataSchema,
}));

export const MediaTVConfigsRemoveDataSchema = object(() => ({
  mediaId: text(),
  removedFromTvs: list(text()),
}));

export const MediaTVConfigsRemoveResponseSchema = object(() => ({
  ...ApiResponseBaseSchema.fields(),
  data: MediaTVConfigsRemoveDataSchema,
}));

export const MediaTVConfigsResponseSchema = object(() => ({
  ...ApiResponseBaseSchema.fields(),
  data: MediaTVConfigsDataSchema,
}));

export const MediaTVConfigsUpdateDataSchema = object(() => ({
  mediaId: text(),
  updatedConfigs: list(TVConfigItemSchema),
}));

export const MediaTVConfigsUpdateResponseSchema = object(() => ({
  ...ApiResponseBaseSchema.fields(),
  data: MediaTVConfigsUpdateDataSchema,
}));

/**
 * Only tvId is required. Null and absent both pass for the other fields and stay distinct in the
 * result.
 */
export const TVConfigInputItemSchema = strictObject(() => ({
  duration: nullish(number()),
  enabled: nullish(boolean()),
  order: nullish(integer()),
  tvId: text({ min: 1 }),
}));

/**
 * The same fields as TVConfigInputItemSchema, so a field added there appears here as well. Only
 * the handling of unknown keys differs: they are shed here and refused there.
 */
export const TVConfigItemSchema = object(() => TVConfigInputItemSchema.fields());
