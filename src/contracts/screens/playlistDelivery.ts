// The playlist that a screen is given to play.

import { ApiResponseBaseSchema } from '../answers';
import { boolean, dateTime, integer, list, nullish, number, object, text } from '../json';

export const TVPlaylistListDataSchema = object(() => ({
  hasMore: boolean(),
  limit: integer(),
  media: list(TVPlaylistMediaItemSchema),
  page: integer(),
  total: integer(),
}));

export const TVPlaylistListResponseSchema = object(() => ({
  ...ApiResponseBaseSchema.fields(),
  data: TVPlaylistListDataSchema,
  media: nullish(list(TVPlaylistMediaItemSchema)),
  /** "tv_playlist" for a screen's playlist */
  scope: nullish(text()),
  timestamp: nullish(text()),
  total: nullish(integer()),
}));

/** The download fields repeat what the screen last reported about this file. */
export const TVPlaylistMediaItemSchema = object(() => ({
  /** seconds that an image stays */
  displayDuration: nullish(integer()),
  downloadAttempt: nullish(integer()),
  downloadCompletedAt: nullish(dateTime()),
  downloadError: nullish(text()),
  downloadErrorCode: nullish(text()),
  downloadFailedAt: nullish(dateTime()),
  downloadIsPermanent: nullish(boolean()),
  downloadMaxAttempts: nullish(integer()),
  downloadStartedAt: nullish(dateTime()),
  downloadStatus: nullish(text()),
  downloadWillRetry: nullish(boolean()),
  /** seconds that a video lasts */
  duration: nullish(number()),
  /** null never expires */
  expiresAt: nullish(dateTime()),
  filePath: nullish(text()),
  id: text(),
  isActive: nullish(boolean()),
  mimetype: nullish(text()),
  name: nullish(text()),
  order: nullish(integer()),
  scheduleEnd: nullish(dateTime()),
  scheduleStart: nullish(dateTime()),
  size: nullish(integer()),
  /** "ready" once it can be played */
  status: nullish(text()),
  thumbnailUrl: nullish(text()),
  title: nullish(text()),
  /** "image", "video" or "text" */
  type: nullish(text()),
  updatedAt: nullish(dateTime()),
  url: nullish(text()),
  uuid: nullish(text()),
}));
