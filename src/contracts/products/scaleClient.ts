// Kestrum, the program on a shop's computer that reads prices from its scales.

import {
  anything,
  boolean,
  dateTime,
  either,
  email,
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
 * The patterns for environment, platform and severity are anchored at both ends, so the whole
 * value must match: "warning" passes, "Warning" and "warnings" do not. An empty stackTrace is
 * accepted, but the field must be there. The word "critical" is allowed here and not in
 * TelemetryEventSchema.
 */
export const ErrorReportRequestSchema = object(() => ({
  appVersion: text({ min: 1 }),
  environment: matching(/^(production|development)$/),
  errorMessage: text({ min: 1 }),
  errorType: text({ min: 1 }),
  fingerprint: text({ min: 1 }),
  functionName: text({ min: 1 }),
  lineNumber: integer({ min: 0 }),
  module: text({ min: 1 }),
  operation: nullish(text()),
  performance: PerformanceInfoSchemaSchema,
  platform: matching(/^(linux|windows)$/),
  severity: matching(/^(critical|error|warning|info)$/),
  stackTrace: text(),
  system: SystemInfoSchemaSchema,
  timestamp: dateTime(),
  tvId: nullish(text()),
}));

export const ErrorReportResponseSchema = object(() => ({
  deduplicated: withDefault(boolean(), false),
  message: text(),
  reportId: nullish(text()),
  success: boolean(),
}));

/**
 * The device is named once for the whole batch, as the events carry no deviceId of their own. With
 * at most 50 events a batch, 120 waiting events take three batches, of 50, 50 and 20.
 */
export const EventBatchSchema = object(() => ({
  deviceId: text({ min: 8, max: 64 }),
  events: list(TelemetryEventSchema, { min: 1, max: 50 }),
}));

/**
 * Events are read back under looser rules than TelemetryEventSchema sets for sending: severity and
 * platform are any text, and attributes may hold any value.
 */
export const EventItemSchema = object(() => ({
  appVersion: nullish(text()),
  attributes: nullish(map(anything())),
  eventId: nullish(text()),
  eventType: text(),
  occurredAt: nullish(dateTime()),
  platform: nullish(text()),
  severity: withDefault(text(), 'info'),
  tvId: nullish(text()),
}));

/**
 * A missing hasMore reads as false, which ends a paging loop. Check nextOffset for null before
 * asking for the next page.
 */
export const EventsResponseSchema = object(() => ({
  deviceId: text(),
  events: list(EventItemSchema),
  hasMore: withDefault(boolean(), false),
  nextOffset: nullish(integer()),
}));

export const KestrumImportResponseSchema = object(() => ({
  itemsFailed: integer(),
  itemsProcessed: integer(),
  /** their price is 0 */
  itemsSkipped: integer(),
  processingTimeMs: integer(),
  /** "success", "partial" or "error" */
  status: text(),
  tvId: text(),
}));

export const KestrumLoginRequestSchema = object(() => ({
  email: email(),
  password: text({ min: 6, max: 128 }),
}));

export const KestrumRefreshRequestSchema = object(() => ({
  refreshToken: text(),
}));

export const KestrumTokenSchema = object(() => ({
  accessToken: text(),
  expiresIn: integer(),
  refreshToken: text(),
  tokenType: withDefault(text(), 'bearer'),
}));

export const PerformanceInfoSchemaSchema = object(() => ({
  appUptimeSeconds: number({ min: 0 }),
  cpuUsagePercent: number({ min: 0, max: 100 }),
  memoryUsageMb: number({ min: 0 }),
}));

/** The computer on which the scale client runs. */
export const SystemInfoSchemaSchema = object(() => ({
  cpuCount: integer({ min: 1 }),
  diskFreeGb: number({ min: 0 }),
  memoryAvailableMb: integer({ min: 0 }),
  memoryTotalMb: integer({ min: 0 }),
  osName: text(),
  osVersion: text(),
  pythonVersion: text(),
}));

/**
 * Attributes must be flat: {"files": 3} fits, while {"files": {"ok": 3}} fails, because a value
 * may only be text, a number or a boolean. An event without severity counts as "info".
 */
export const TelemetryEventSchema = object(() => ({
  appVersion: nullish(text({ max: 40 })),
  attributes: nullish(map(either(text(), number(), boolean()))),
  /** such as "import_completed" */
  eventType: text({ min: 1, max: 60 }),
  occurredAt: nullish(dateTime()),
  platform: nullish(matching(/^(linux|windows)$/)),
  severity: withDefault(matching(/^(info|warning|error)$/), 'info'),
  tvId: nullish(text({ max: 64 })),
}));
