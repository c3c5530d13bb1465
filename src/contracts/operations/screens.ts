// Any customer's screen as an administrator sees it.

import { PaginationInfoSchema } from '../answers';
import {
  anything,
  boolean,
  dateTime,
  either,
  integer,
  list,
  map,
  nullable,
  nullish,
  number,
  object,
  optional,
  strictObject,
  text,
  withDefault,
} from '../json';
import { MediaListItemSchema } from '../media/library';

/**
 * email is checked only as text, not for the form of an address.
 */
export const AdminOwnerInfoSchema = object(() => ({
  email: text(),
  name: nullish(text()),
  niche: nullish(text()),
  userId: text(),
}));

/** An absent field keeps its value. */
export const AdminTVAnnotationUpdateRequestSchema = strictObject(() => ({
  label: nullish(text({ max: 100 })),
  observation: nullish(text({ max: 500 })),
}));

/**
 * success and the ids are required, while both notes may be null or absent. Their lengths are
 * limited in the request, not here.
 */
export const AdminTVAnnotationUpdateResponseSchema = object(() => ({
  adminId: text(),
  label: nullish(text()),
  observation: nullish(text()),
  success: boolean(),
  timestamp: text(),
  tvId: text(),
}));

/**
 * volume is only checked to be a number, so the range named below is not enforced by this schema.
 * The two times are separate fields, and neither fills in for the other.
 */
export const AdminTVAudioSettingsSchema = object(() => ({
  lastUpdated: nullish(text()),
  muted: nullish(boolean()),
  updatedAt: nullish(text()),
  /** from 0 to 1 */
  volume: nullish(number()),
}));

/**
 * Each field may be null or absent, so even {} is a valid entry. createdAt is plain text, so its
 * format is not certain.
 */
export const AdminTVAuditEntrySchema = object(() => ({
  action: nullish(text()),
  /** "system" when nobody did it */
  adminId: nullish(text()),
  createdAt: nullish(text()),
  /** also told to the customer */
  reason: nullish(text()),
  tvId: nullish(text()),
  userId: nullish(text()),
}));

/** The newest first. */
export const AdminTVAuditResponseSchema = object(() => ({
  entries: optional(list(AdminTVAuditEntrySchema)),
  total: integer({ min: 0 }),
  tvId: text(),
}));

/**
 * {} passes, and then nothing is known about the media. thumbnail and thumbnailUrl are
 * independent, as are fileUrl and url: a value in one does not fill the other.
 */
export const AdminTVCurrentMediaSchema = object(() => ({
  displayDuration: nullish(integer()),
  duration: nullish(number()),
  fileUrl: nullish(text()),
  id: nullish(text()),
  isWaiting: nullish(boolean()),
  name: nullish(text()),
  order: nullish(integer()),
  position: nullish(number()),
  status: nullish(text()),
  thumbnail: nullish(text()),
  thumbnailUrl: nullish(text()),
  type: nullish(text()),
  url: nullish(text()),
}));

/**
 * The owner is spread over flat fields here, while AdminTVDetailsResponseSchema nests it in owner.
 * Only ownerEmail, ownerId, status and tvId are required. An absent mediaCount becomes 0, but null
 * and -1 are refused.
 */
export const AdminTVDataSchema = object(() => ({
  adminLabel: nullish(text()),
  adminObservation: nullish(text()),
  audioSettings: nullish(AdminTVAudioSettingsSchema),
  createdAt: nullish(dateTime()),
  currentMedia: nullish(AdminTVCurrentMediaSchema),
  description: nullish(text()),
  deviceInfo: nullish(AdminTVDeviceInfoSchema),
  lastHeartbeat: nullish(dateTime()),
  lastSeen: nullish(dateTime()),
  lockReason: nullish(text()),
  lockedAt: nullish(dateTime()),
  lockedBy: nullish(text()),
  mediaCount: withDefault(integer({ min: 0 }), 0),
  name: nullish(text()),
  /** the device can install new builds of the application */
  nativeUpdateCapable: nullish(boolean()),
  operationalStatus: nullish(text()),
  orientation: nullish(text()),
  ownerEmail: text(),
  ownerId: text(),
  ownerName: nullish(text()),
  ownerNiche: nullish(text()),
  screenLocked: nullish(boolean()),
  /** "online", "offline" or "connecting" */
  status: text(),
  storageInfo: nullish(AdminTVStorageInfoSchema),
  /** the plug that switches its power */
  tuyaDeviceId: nullish(text()),
  tvId: text(),
}));

/**
 * Not a superset of AdminTVDataSchema: the lock fields, the notes of the administrator and
 * nativeUpdateCapable are not listed, so they are shed if they are passed in. mediaPlaylist may be
 * null or absent, and mediaCount is then still a number.
 */
export const AdminTVDetailsResponseSchema = object(() => ({
  accessTimestamp: dateTime(),
  accessedByAdmin: text(),
  audioSettings: nullish(AdminTVAudioSettingsSchema),
  connectionStatus: nullish(text()),
  createdAt: nullish(dateTime()),
  currentMedia: nullish(AdminTVCurrentMediaSchema),
  description: nullish(text()),
  deviceInfo: nullish(AdminTVDeviceInfoSchema),
  lastHeartbeat: nullish(dateTime()),
  lastSeen: nullish(dateTime()),
  mediaCount: withDefault(integer({ min: 0 }), 0),
  mediaPlaylist: nullish(list(AdminTVMediaPlaylistItemSchema)),
  name: nullish(text()),
  operationalStatus: nullish(text()),
  orientation: nullish(text()),
  owner: AdminOwnerInfoSchema,
  /** "online", "offline" or "connecting" */
  status: text(),
  storageInfo: nullish(AdminTVStorageInfoSchema),
  /** the plug that switches its power */
  tuyaDeviceId: nullish(text()),
  tvId: text(),
  updatedAt: nullish(dateTime()),
}));

/**
 * A feature may be a text, a number, a boolean or null; a nested list or object is refused.
 * orientation is an object here, while the screen's own orientation is a text.
 */
export const AdminTVDeviceInfoSchema = object(() => ({
  appVersion: nullish(text()),
  batteryLevel: nullish(integer()),
  brand: nullish(text()),
  features: nullish(map(nullable(either(text(), number(), boolean())))),
  height: nullish(integer()),
  model: nullish(text()),
  name: nullish(text()),
  orientation: nullish(AdminTVDeviceOrientationSchema),
  os: nullish(text()),
  platform: nullish(text()),
  screenResolution: nullish(text()),
  version: nullish(text()),
  width: nullish(integer()),
}));

/**
 * isLocked tells about the device's orientation and is separate from screenLocked in
 * AdminTVDataSchema.
 */
export const AdminTVDeviceOrientationSchema = object(() => ({
  isLocked: nullish(boolean()),
  orientation: nullish(text()),
  supportedOrientations: nullish(list(text())),
}));

/**
 * The three fields are required but may be any text; the form of color is not checked.
 */
export const AdminTVLabelDefinitionSchema = object(() => ({
  color: text(),
  id: text(),
  name: text(),
}));

export const AdminTVLabelsResponseSchema = object(() => ({
  labels: list(AdminTVLabelDefinitionSchema),
}));

/**
 * Takes 1 to 20 labels, so sending an empty list cannot clear them. The size is checked even when
 * a label is invalid, so one answer reports both. Repeated ids are not detected here.
 */
export const AdminTVLabelsUpdateRequestSchema = strictObject(() => ({
  labels: list(AdminTVLabelDefinitionSchema, { min: 1, max: 20 }),
}));

/**
 * A limit of 1 or 100 passes, 0 or 101 does not. total is not compared with the length of tvs,
 * which may hold one page only.
 */
export const AdminTVListResponseSchema = object(() => ({
  limit: integer({ min: 1, max: 100 }),
  offset: integer({ min: 0 }),
  total: integer({ min: 0 }),
  tvs: list(AdminTVDataSchema),
}));

/**
 * The media are objects with free keys, so nothing is known about their fields, unlike in
 * AdminUserMediaListResponseSchema.
 */
export const AdminTVMediaListResponseSchema = object(() => ({
  media: list(map(anything())),
  mediaCount: integer(),
  ownerId: text(),
  success: boolean(),
  tvId: text(),
}));

/**
 * Close to PlaylistMediaItemInputSchema, but not interchangeable: id may be missing here and is
 * required there, and the download times must be full dates with a zone here. Sent back as input,
 * an item loses status and updatedAt, which are not listed there.
 */
export const AdminTVMediaPlaylistItemSchema = object(() => ({
  description: nullish(text()),
  displayDuration: nullish(integer()),
  downloadAttempt: nullish(integer()),
  downloadCompletedAt: nullish(dateTime()),
  downloadError: nullish(text()),
  downloadErrorCode: nullish(text()),
  downloadFailedAt: nullish(dateTime()),
  /** trying again will not help */
  downloadIsPermanent: nullish(boolean()),
  downloadMaxAttempts: nullish(integer()),
  downloadStartedAt: nullish(dateTime()),
  downloadStatus: nullish(text()),
  downloadWillRetry: nullish(boolean()),
  duration: nullish(number()),
  expiresAt: nullish(dateTime()),
  filePath: nullish(text()),
  id: nullish(text()),
  isActive: nullish(boolean()),
  mimetype: nullish(text()),
  name: nullish(text()),
  order: nullish(integer()),
  scheduleEnd: nullish(dateTime()),
  scheduleStart: nullish(dateTime()),
  size: nullish(integer()),
  status: nullish(text()),
  thumbnailUrl: nullish(text()),
  type: nullish(text()),
  updatedAt: nullish(dateTime()),
  url: nullish(text()),
}));

/**
 * Each count may be 0 but not negative. The sum of offline and online is not checked against
 * total.
 */
export const AdminTVStatsResponseSchema = object(() => ({
  offline: integer({ min: 0 }),
  online: integer({ min: 0 }),
  total: integer({ min: 0 }),
}));

/** In bytes. */
export const AdminTVStorageInfoSchema = object(() => ({
  freeSpace: nullish(integer()),
  totalSpace: nullish(integer()),
  usedPercentage: nullish(number()),
  usedSpace: nullish(integer()),
}));

/**
 * data is the list itself, not an object around it as in MediaCenterResponseSchema. The items
 * share MediaListItemSchema with the library, so a change there alters this answer too.
 */
export const AdminUserMediaListResponseSchema = object(() => ({
  data: list(MediaListItemSchema),
  pagination: PaginationInfoSchema,
  success: boolean(),
}));
