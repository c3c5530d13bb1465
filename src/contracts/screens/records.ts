// A screen as the service knows it: its name, its device, its shop and its layout.

import {
  anything,
  boolean,
  dateTime,
  integer,
  list,
  map,
  nullable,
  nullish,
  number,
  object,
  oneOf,
  openObject,
  optional,
  strictObject,
  text,
  withDefault,
} from '../json';

/** The saved playlist that the screen was last given. */
export const AppliedPlaylistSchemaSchema = object(() => ({
  appliedAt: nullish(text()),
  /** "replace" or "add" */
  mode: nullish(text()),
  playlistId: text(),
  playlistName: nullish(text()),
}));

export const AudioSettingsSchema = strictObject(() => ({
  lastUpdated: nullish(text()),
  muted: boolean(),
  volume: number(),
}));

export const CurrentMediaInfoSchema = object(() => ({
  duration: nullish(number()),
  id: nullish(text()),
  isWaiting: nullish(boolean()),
  name: nullish(text()),
  position: nullish(number()),
  thumbnail: nullish(text()),
  type: nullish(text()),
  url: nullish(text()),
}));

/** Devices and firmwares report different facts; those without a field here are kept too. */
export const DeviceInfoModelSchema = openObject(() => ({
  app_version: nullish(text()),
  battery_level: nullish(number()),
  brand: nullish(text()),
  height: nullish(integer()),
  model: nullish(text()),
  name: nullish(text()),
  os: nullish(text()),
  platform: nullish(text()),
  screen_resolution: nullish(text()),
  version: nullish(text()),
  width: nullish(integer()),
}));

/** In bytes. */
export const StorageInfoSchemaSchema = object(() => ({
  freeSpace: nullish(integer()),
  totalSpace: nullish(integer()),
  usedPercentage: nullish(number()),
  usedSpace: nullish(integer()),
}));

/** The shop in which the screen stands. */
export const TVConfigDataSchema = object(() => ({
  /** Brazilian company number */
  cnpj: nullish(text()),
  storeCode: nullish(text()),
  storeLabel: nullish(text()),
}));

export const TVConfigInputSchema = object(() => ({
  cnpj: nullish(text({ max: 20 })),
  storeCode: nullish(text({ max: 50 })),
  storeLabel: nullish(text({ max: 120 })),
}));

export const TVConfigResponseSchema = object(() => ({
  data: nullish(TVConfigDataSchema),
  success: boolean(),
}));

export const TVDetailsWithMediaSchema = object(() => ({
  mediaCount: integer(),
  tv: map(anything()),
}));

export const TVDeviceSchema = object(() => ({
  appliedPlaylist: nullish(AppliedPlaylistSchemaSchema),
  branchName: nullish(text()),
  branchUserId: nullish(text()),
  capabilities: withDefault(list(text()), ['video', 'image']),
  cnpj: nullish(text()),
  /** "playlist", "price_table" or "editor" */
  configMode: nullish(text()),
  currentMedia: nullish(CurrentMediaInfoSchema),
  deviceInfo: optional(DeviceInfoModelSchema),
  features: nullish(map(anything())),
  lastPlayedMedia: nullish(CurrentMediaInfoSchema),
  lastSeen: nullish(text()),
  mediaCount: withDefault(integer(), 0),
  name: text(),
  orientation: withDefault(nullable(text()), 'landscape'),
  status: text(),
  storageInfo: nullish(StorageInfoSchemaSchema),
  tvId: text({ min: 1 }),
}));

/** A screen as the scale client sees it. */
export const TVInfoSchema = object(() => ({
  /** "playlist", "price_table" or "editor" */
  configMode: text(),
  name: text(),
  tvId: text(),
}));

export const TVSortFieldSchema = oneOf('created_at', 'name', 'status', 'last_seen', 'media_count');

export const TVStatusFilterSchema = oneOf('all', 'online', 'offline');

export const TVUpdateSchema = strictObject(() => ({
  description: nullish(text()),
  isActive: nullish(boolean()),
  location: nullish(text()),
  name: nullish(text()),
}));

export const TVUpdateResponseSchema = object(() => ({
  message: text(),
  success: withDefault(boolean(), true),
  tv: nullish(map(anything())),
}));

export const TvLayoutResponseSchema = object(() => ({
  /** null for a layout of the owner's own */
  activePresetId: nullish(text()),
  /** null when no layout was saved */
  schemaData: nullish(map(anything())),
  tvId: text(),
  updatedAt: nullish(dateTime()),
}));

export const UserTVsResponseSchema = object(() => ({
  tvs: list(TVInfoSchema),
  userNiche: text(),
}));
