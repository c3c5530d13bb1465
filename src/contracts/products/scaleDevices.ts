// The computers that run the scale client.

import {
  anything,
  boolean,
  dateTime,
  integer,
  list,
  map,
  matching,
  nullish,
  number,
  object,
  text,
  withDefault,
} from '../json';

/**
 * All fields of DeviceListItemSchema are taken over, so a field added there appears here too. That
 * schema is declared further down, so the spread has to stay inside the function. The fields
 * written below it would win over one of the same name, though none shares a name now.
 */
export const DeviceDetailSchema = object(() => ({
  ...DeviceListItemSchema.fields(),
  /** new at every start of the client */
  bootId: nullish(text()),
  capturedAt: nullish(dateTime()),
  cpuCount: nullish(integer()),
  diskTotalGb: nullish(integer()),
  hostnameHash: nullish(text()),
  memoryTotalMb: nullish(integer()),
  memoryUsedMb: nullish(number()),
  pythonVersion: nullish(text()),
}));

/**
 * Even when found is false, items must be sent, if only as an empty list.
 */
export const DeviceLatestProductsResponseSchema = object(() => ({
  deviceId: text(),
  found: withDefault(boolean(), false),
  items: list(ScaleCatalogItemSchema),
  lastSyncAt: nullish(dateTime()),
}));

/**
 * Nothing inside a section is checked, so test each value before using it.
 */
export const DeviceLatestSectionsResponseSchema = object(() => ({
  deviceId: text(),
  found: withDefault(boolean(), false),
  lastSyncAt: nullish(dateTime()),
  sections: list(map(anything())),
}));

/**
 * Only deviceId and online are required, so a device can be listed when nothing else is known
 * about it. Unlike in DeviceSnapshotSchema, the percentages have no range here.
 */
export const DeviceListItemSchema = object(() => ({
  appVersion: nullish(text()),
  autoImportEnabled: nullish(boolean()),
  autostartEnabled: nullish(boolean()),
  cpuUsedPercent: nullish(number()),
  deviceId: text(),
  diskUsedPercent: nullish(number()),
  lastSeen: nullish(dateTime()),
  memoryUsedPercent: nullish(number()),
  name: nullish(text()),
  online: boolean(),
  osName: nullish(text()),
  osVersion: nullish(text()),
  ownerEmail: nullish(text()),
  ownerName: nullish(text()),
  platform: nullish(text()),
  uptimeSec: nullish(integer()),
  userIdHash: nullish(text()),
  watchedPathsCount: nullish(integer()),
}));

export const DeviceListResponseSchema = object(() => ({
  items: list(DeviceListItemSchema),
  onlineCount: integer({ min: 0 }),
  total: integer({ min: 0 }),
}));

/**
 * What a device reports about itself is held to ranges and lengths. Related figures are not
 * compared with each other: 4096 of 16384 MB in use is 25 percent, but a memoryUsedPercent of 30
 * would pass as well. A null watchedPathsCount says that the number is not known, which differs
 * from 0.
 */
export const DeviceSnapshotSchema = object(() => ({
  appVersion: text({ min: 1, max: 40 }),
  autoImportEnabled: nullish(boolean()),
  autostartEnabled: nullish(boolean()),
  /** new at every start of the client */
  bootId: nullish(text({ max: 64 })),
  cpuCount: integer({ min: 0, max: 4096 }),
  cpuUsedPercent: number({ min: 0, max: 100 }),
  deviceId: text({ min: 8, max: 64 }),
  deviceName: nullish(text({ max: 60 })),
  diskTotalGb: integer({ min: 0 }),
  diskUsedPercent: number({ min: 0, max: 100 }),
  /** the computer's name, hashed before it is sent */
  hostnameHash: nullish(text({ max: 64 })),
  memoryTotalMb: integer({ min: 0 }),
  memoryUsedMb: number({ min: 0 }),
  memoryUsedPercent: number({ min: 0, max: 100 }),
  osName: text({ max: 40 }),
  osVersion: text({ max: 120 }),
  platform: matching(/^(linux|windows)$/),
  pythonVersion: nullish(text({ max: 20 })),
  uptimeSec: integer({ min: 0 }),
  watchedPathsCount: nullish(integer({ min: 0 })),
}));

/**
 * The maps count devices or events under a name, as in {"linux": 3, "windows": 5}. The two rates
 * carry no range, so this schema does not tell whether they are fractions or percentages.
 */
export const FleetSummarySchema = object(() => ({
  autoImportEnabledRate: number(),
  autostartEnabledRate: number(),
  generatedAt: dateTime(),
  offlineDevices: integer(),
  onlineDevices: integer(),
  platformDistribution: map(integer()),
  recentEventsByType: map(integer()),
  totalDevices: integer(),
  versionDistribution: map(integer()),
}));

/**
 * These six fields follow the same rules as in DeviceListItemSchema, but the owner's details are
 * left out. They are written out and not spread, so a field added there does not reach this reply
 * by itself.
 */
export const MyDeviceInfoSchema = object(() => ({
  appVersion: nullish(text()),
  deviceId: text(),
  lastSeen: nullish(dateTime()),
  name: nullish(text()),
  online: boolean(),
  platform: nullish(text()),
}));

export const MyDevicesResponseSchema = object(() => ({
  devices: list(MyDeviceInfoSchema),
}));

/** A product that some scale of the account knows, offered to the layout editor. */
export const ScaleCatalogItemSchema = object(() => ({
  assetId: nullish(text()),
  category: nullish(text()),
  deviceId: nullish(text()),
  deviceName: nullish(text()),
  imageUrl: nullish(text()),
  isMine: withDefault(boolean(), false),
  name: text(),
  price: number(),
  productId: nullish(text()),
  scalePrice: nullish(number()),
  unit: text(),
}));
