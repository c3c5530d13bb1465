// Problems of the screens, counted over a period.

import {
  boolean,
  integer,
  list,
  map,
  nullish,
  number,
  object,
  oneOf,
  optional,
  text,
  withDefault,
} from '../json';
import { HealthSeveritySchema, TVHealthEventTypeSchema } from '../screens/reports';

/**
 * Ages are whole seconds from 0 upwards, so an event dated slightly in the future, giving -1,
 * would refuse the entry and with it the list that holds it. Values in lastEventMetadata must be
 * text: "5" passes and the number 5 does not. totalEvents is not compared with the sum of
 * eventCounts.
 */
export const AdminUnstableTVEntrySchema = object(() => ({
  /** by type of event */
  eventCounts: optional(map(integer())),
  firstEventAgeSeconds: integer({ min: 0 }),
  lastEventAgeSeconds: integer({ min: 0 }),
  lastEventMetadata: optional(map(text())),
  lastEventType: withDefault(text(), ''),
  totalEvents: integer({ min: 0 }),
  tvId: text(),
}));

/**
 * The threshold and the window start at 1, while total may be 0. An absent items stays absent, so
 * a total of 0 does not promise an empty list.
 */
export const AdminUnstableTVListResponseSchema = object(() => ({
  items: optional(list(AdminUnstableTVEntrySchema)),
  minEvents: integer({ min: 1 }),
  total: integer({ min: 0 }),
  windowSeconds: integer({ min: 1 }),
}));

/** The latest report that a screen made about its device. */
export const DeviceHealthDataSchema = object(() => ({
  appVersion: nullish(text()),
  batteryLevel: nullish(number()),
  brand: nullish(text()),
  capturedAt: nullish(text()),
  channel: nullish(text()),
  connectionQuality: nullish(text()),
  cpuUsedPercent: nullish(number()),
  /** the logic that the screen should run */
  expectedUpdateId: nullish(text()),
  jsVersion: nullish(text()),
  mediaCacheBytes: nullish(integer()),
  mediaCacheFiles: nullish(integer()),
  memoryTotalBytes: nullish(integer()),
  memoryUsedBytes: nullish(integer()),
  memoryUsedPercent: nullish(number()),
  model: nullish(text()),
  networkType: nullish(text()),
  osVersion: nullish(text()),
  runtimeVersion: nullish(text()),
  signalStrength: nullish(number()),
  storageTotalBytes: nullish(integer()),
  storageUsedBytes: nullish(integer()),
  storageUsedPercent: nullish(number()),
  tvId: text(),
  updateId: nullish(text()),
  /** whether it does */
  updateStatus: nullish(oneOf('up_to_date', 'outdated', 'unknown')),
  uptimeSec: nullish(integer()),
}));

/**
 * The two fields are independent: success can be true while data is null or absent, so a reader
 * must check data itself.
 */
export const DeviceHealthResponseSchema = object(() => ({
  data: nullish(DeviceHealthDataSchema),
  success: boolean(),
}));

/**
 * The type and severity have no default, so an entry without either is refused, while a missing
 * count or duration becomes 0.
 */
export const TVHealthEventTypeCountSchema = object(() => ({
  count: withDefault(integer({ min: 0 }), 0),
  durationSec: withDefault(integer({ min: 0 }), 0),
  eventType: TVHealthEventTypeSchema,
  severity: HealthSeveritySchema,
}));

/**
 * The row and totals schemas are declared below, which is why they are read inside the function.
 * The period bounds are plain text and are not checked as dates.
 */
export const TVHealthKPIResponseSchema = object(() => ({
  periodEnd: text(),
  periodStart: text(),
  rows: optional(list(TVHealthKPIRowSchema)),
  totals: optional(TVHealthKPITotalsSchema),
}));

/**
 * Each counter falls back to 0, so after parsing a counter that was not sent looks like one that
 * found nothing. Names and ids of network and owner get no such default and may be absent or null.
 * byType is not checked against the counters beside it.
 */
export const TVHealthKPIRowSchema = object(() => ({
  appGapCount: withDefault(integer({ min: 0 }), 0),
  /** the application or the device was off */
  appGapSeconds: withDefault(integer({ min: 0 }), 0),
  byType: optional(list(TVHealthEventTypeCountSchema)),
  incompleteCount: withDefault(integer({ min: 0 }), 0),
  internetDownCount: withDefault(integer({ min: 0 }), 0),
  networkId: nullish(text()),
  networkName: nullish(text()),
  offlineSeconds: withDefault(integer({ min: 0 }), 0),
  ownerId: nullish(text()),
  ownerName: nullish(text()),
  problemCount: withDefault(integer({ min: 0 }), 0),
  sequenceViolationCount: withDefault(integer({ min: 0 }), 0),
  serverDisconnectCount: withDefault(integer({ min: 0 }), 0),
  stallCount: withDefault(integer({ min: 0 }), 0),
  tvId: text(),
  tvName: nullish(text()),
}));

/**
 * Repeats the nine counters of a row and adds tvCount. A counter added to the rows has to be added
 * here as well, because parsing drops keys that are not listed.
 */
export const TVHealthKPITotalsSchema = object(() => ({
  appGapCount: withDefault(integer({ min: 0 }), 0),
  appGapSeconds: withDefault(integer({ min: 0 }), 0),
  incompleteCount: withDefault(integer({ min: 0 }), 0),
  internetDownCount: withDefault(integer({ min: 0 }), 0),
  offlineSeconds: withDefault(integer({ min: 0 }), 0),
  problemCount: withDefault(integer({ min: 0 }), 0),
  sequenceViolationCount: withDefault(integer({ min: 0 }), 0),
  serverDisconnectCount: withDefault(integer({ min: 0 }), 0),
  stallCount: withDefault(integer({ min: 0 }), 0),
  tvCount: withDefault(integer({ min: 0 }), 0),
}));

/**
 * The tvId stands once at the top because the rows do not carry it.
 */
export const TVHealthTimelineResponseSchema = object(() => ({
  periodEnd: text(),
  periodStart: text(),
  rows: optional(list(TVHealthTimelineRowSchema)),
  tvId: text(),
}));

/**
 * The seconds have no default, so an unknown length stays absent or null and is not mistaken for
 * 0. They have no lower limit either, unlike the durations in the counts by type.
 */
export const TVHealthTimelineRowSchema = object(() => ({
  actualSec: nullish(integer()),
  capturedAt: text(),
  detail: nullish(text()),
  durationSec: nullish(integer()),
  eventType: TVHealthEventTypeSchema,
  expectedSec: nullish(integer()),
  mediaId: nullish(text()),
  mediaTitle: nullish(text()),
  severity: HealthSeveritySchema,
}));
