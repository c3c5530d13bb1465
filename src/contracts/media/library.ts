// The media that an account owns.

import { ApiResponseBaseSchema, PaginationInfoSchema } from '../answers';
import {
  anything,
  boolean,
  dateTime,
  integer,
  list,
  map,
  nullish,
  number,
  object,
  oneOf,
  strictObject,
  text,
  withDefault,
} from '../json';

/**
 * The two schemas named here that are declared below are read when the first value is checked, so
 * the order of the declarations does not matter.
 */
export const MediaCenterDataSchema = object(() => ({
  media: list(MediaListItemSchema),
  pagination: PaginationInfoSchema,
  stats: MediaCenterStatsSchema,
}));

/**
 * The shared answer fields are spread first, so data, or any other key written after them, wins
 * over a shared field of the same name.
 */
export const MediaCenterResponseSchema = object(() => ({
  ...ApiResponseBaseSchema.fields(),
  data: MediaCenterDataSchema,
}));

/**
 * The keys of byType are free, but each value must be a whole number: {"image": 3} passes and
 * {"image": "3"} does not.
 */
export const MediaCenterStatsSchema = object(() => ({
  activeMedias: integer(),
  byType: map(integer()),
  recentUploads: integer(),
  totalMedias: integer(),
  totalSize: integer(),
}));

/** Media that were stuck in processing, and what became of them. */
export const MediaCleanupResponseSchema = object(() => ({
  durationSeconds: nullish(number()),
  errors: nullish(integer()),
  message: text(),
  stuckFixed: nullish(integer()),
  stuckFound: nullish(integer()),
  success: boolean(),
}));

/**
 * mediaId stands beside data, which has an id of its own. Both are required, and nothing here
 * compares them.
 */
export const MediaCreateResponseSchema = object(() => ({
  ...ApiResponseBaseSchema.fields(),
  data: MediaResponseSchema,
  mediaId: text(),
}));

export const MediaDetailsResponseSchema = object(() => ({
  ...ApiResponseBaseSchema.fields(),
  data: MediaResponseSchema,
}));

/**
 * Only id is required, so a reader must expect any other field to be null or absent. It is looser
 * than MediaResponseSchema: a displayDuration of 0 passes here and is refused there, and an absent
 * isActive stays absent instead of becoming true.
 */
export const MediaListItemSchema = object(() => ({
  compressionRatio: nullish(number()),
  displayDuration: nullish(integer()),
  expiresAt: nullish(dateTime()),
  id: text(),
  isActive: nullish(boolean()),
  mimetype: nullish(text()),
  name: nullish(text()),
  optimized: nullish(boolean()),
  order: nullish(integer()),
  scheduleEnd: nullish(dateTime()),
  scheduleStart: nullish(dateTime()),
  size: nullish(integer()),
  status: nullish(text()),
  thumbnailUrl: nullish(text()),
  thumbnailUrlFallback: nullish(text()),
  type: nullish(text()),
  uploadedAt: nullish(dateTime()),
  url: nullish(text()),
  urlFallback: nullish(text()),
  usedInTvs: nullish(list(map(anything()))),
  uuid: nullish(text()),
}));

/**
 * Unlike in MediaCreateResponseSchema, mediaId may be missing here, while data must still be a
 * full media.
 */
export const MediaMutationResponseSchema = object(() => ({
  ...ApiResponseBaseSchema.fields(),
  data: MediaResponseSchema,
  mediaId: nullish(text()),
  updatedFields: nullish(list(text())),
}));

/**
 * An absent isActive is read as true, but null is refused. The dates need seconds and a zone when
 * they are given: "2024-05-01T10:00:00Z" passes, "2024-05-01T10:00" does not.
 */
export const MediaResponseSchema = object(() => ({
  createdAt: nullish(dateTime()),
  /** seconds that an image stays */
  displayDuration: nullish(integer({ min: 1 })),
  duration: nullish(number()),
  /** null never expires */
  expiresAt: nullish(dateTime()),
  id: text(),
  isActive: withDefault(boolean(), true),
  name: text(),
  scheduleEnd: nullish(dateTime()),
  scheduleStart: nullish(dateTime()),
  size: integer(),
  thumbnailUrl: nullish(text()),
  /** absent for a media that is only in the library */
  tvId: nullish(text()),
  type: text(),
  updatedAt: nullish(dateTime()),
  url: text(),
  userId: text({ min: 1 }),
}));

/** An absent field keeps its value. */
export const MediaUpdateSchema = strictObject(() => ({
  displayDuration: nullish(integer({ min: 1 })),
  expiresAt: nullish(dateTime()),
  isActive: nullish(boolean()),
  name: nullish(text()),
  scheduleEnd: nullish(dateTime()),
  scheduleStart: nullish(dateTime()),
}));

/** Meant for the playlist, or for the layout editor only. */
export const MediaUsageSchema = oneOf('playlist', 'editor');
