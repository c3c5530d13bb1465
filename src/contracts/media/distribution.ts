// Bringing media to the screens: publications, and the order to fetch them.

import { ApiResponseBaseSchema } from '../answers';
import {
  anything,
  boolean,
  either,
  integer,
  list,
  map,
  nullable,
  nullish,
  object,
  oneOf,
  strictObject,
  text,
  withDefault,
} from '../json';

/**
 * either() tries the list first and the plain text second, so ["a", "b"] and "a" both pass. A list
 * holding an empty id fails both, and the error then names the whole value rather than the bad
 * item.
 */
export const MediaSyncCommandDataSchema = object(() => ({
  mediaCount: integer(),
  syncMethod: oneOf('websocket'),
  tvIds: either(list(text({ min: 1 })), text()),
}));

export const MediaSyncCommandResponseSchema = object(() => ({
  ...ApiResponseBaseSchema.fields(),
  data: MediaSyncCommandDataSchema,
}));

/**
 * Unknown keys are refused here, not shed. {} and {"tvIds": null} both pass and so does an empty
 * list, so the caller must tell these cases apart.
 */
export const MediaSyncRequestSchema = strictObject(() => ({
  tvIds: nullish(list(text({ min: 1 }))),
}));

/**
 * MediaSyncStatusEntrySchema is declared further down. That works only because the fields are
 * built at the first check, after the module has loaded.
 */
export const MediaSyncStatusDataSchema = object(() => ({
  connectedTvs: integer(),
  totalTvs: integer(),
  tvs: list(MediaSyncStatusEntrySchema),
}));

export const MediaSyncStatusEntrySchema = object(() => ({
  isConnected: boolean(),
  lastSync: nullish(text()),
  syncStatus: nullish(text()),
  tvId: text({ min: 1 }),
  tvName: nullish(text()),
}));

export const MediaSyncStatusResponseSchema = object(() => ({
  ...ApiResponseBaseSchema.fields(),
  data: MediaSyncStatusDataSchema,
}));

/**
 * The nullable fields must be present even when they hold null; leaving out publishedAt is an
 * error. The times are plain text, so their format is not checked.
 */
export const PublicationHistorySchema = object(() => ({
  createdAt: text(),
  duration: nullable(integer()),
  mediaId: text(),
  mediaTitle: text(),
  publicationId: text(),
  publishedAt: nullable(text()),
  /** null when it goes out at once */
  scheduledAt: nullable(text()),
  status: text(),
  tvId: text(),
  tvName: text(),
}));

export const PublicationResponseSchema = object(() => ({
  createdAt: text(),
  mediaId: text(),
  message: text(),
  publicationId: text(),
  scheduledAt: nullable(text()),
  status: text(),
  tvId: text(),
}));

/**
 * Only mediaIds and tvIds are required, and both may be empty. A default steps in for an absent
 * field but not for null: {"mode": null} is refused. mode is free text here, so a value other than
 * the two named below passes too.
 */
export const PublishMediaBatchRequestSchema = object(() => ({
  allowIdentical: withDefault(boolean(), false),
  contentHashes: withDefault(map(text()), {}),
  encarteIds: withDefault(map(text()), {}),
  mediaIds: list(text()),
  /** append to each screen's list, or replace it */
  mode: withDefault(text(), 'add'),
  productNames: withDefault(map(text()), {}),
  productPayloads: withDefault(map(map(anything())), {}),
  recordEncarteEvent: withDefault(boolean(), true),
  renderSnapshots: withDefault(map(map(anything())), {}),
  scheduleEnd: nullish(text()),
  source: withDefault(text(), 'encarte_publish'),
  title: nullish(text()),
  tvIds: list(text()),
}));

export const PublishMediaBatchResponseSchema = object(() => ({
  failedTvs: list(text()),
  mediaCount: integer(),
  publicationIds: list(text()),
  publishedTvs: list(text()),
}));
