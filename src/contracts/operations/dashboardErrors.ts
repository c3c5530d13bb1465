// Errors that the dashboard reports about itself.

import {
  anything,
  boolean,
  integer,
  list,
  map,
  matching,
  nullish,
  object,
  optional,
  text,
  withDefault,
} from '../json';

/**
 * viewport has free keys but whole numbers: {"width": 1280} passes and {"width": 1280.5} does not.
 */
export const BrowserInfoSchemaSchema = object(() => ({
  language: text(),
  online: boolean(),
  userAgent: text(),
  viewport: map(integer()),
}));

/**
 * browser and context keep any keys with any values, unlike the fixed fields of
 * ClientErrorRequestSchema. category, severity and environment are free text as well, so a reader
 * cannot count on the values that the request allows.
 */
export const ClientErrorDetailSchema = object(() => ({
  appVersion: text(),
  browser: map(anything()),
  category: text(),
  componentStack: nullish(text()),
  context: map(anything()),
  docId: text(),
  environment: text(),
  errorId: text(),
  errorTimestamp: text(),
  errorType: text(),
  fingerprint: text(),
  firstSeen: text(),
  lastSeen: text(),
  message: text(),
  networkContext: nullish(map(anything())),
  occurrenceCount: integer(),
  severity: text(),
  stackTrace: nullish(text()),
  userIdHash: text(),
}));

/**
 * A shorter form of the details: keys such as stackTrace or browser are shed if they are passed
 * in. route is a field of its own here, not a part of context.
 */
export const ClientErrorListItemSchema = object(() => ({
  category: text(),
  docId: text(),
  environment: text(),
  errorId: text(),
  errorType: text(),
  firstSeen: text(),
  lastSeen: text(),
  message: text(),
  occurrenceCount: integer(),
  route: nullish(text()),
  severity: text(),
}));

/**
 * Each number is checked alone; pageSize is not compared with the length of errors.
 */
export const ClientErrorListResponseSchema = object(() => ({
  errors: list(ClientErrorListItemSchema),
  hasMore: boolean(),
  page: integer(),
  pageSize: integer(),
  total: integer(),
}));

/**
 * The patterns are anchored and mind the case: "network" passes, "Network" does not. They yield
 * plain strings as their type, not a union as oneOf would. context may be absent but not null,
 * while networkContext may be either.
 */
export const ClientErrorRequestSchema = object(() => ({
  appVersion: text(),
  browser: BrowserInfoSchemaSchema,
  category: matching(/^(network|validation|permission|runtime|unknown)$/),
  componentStack: nullish(text()),
  context: optional(ContextSchemaSchema),
  environment: matching(/^(development|production)$/),
  errorId: text({ min: 1 }),
  errorType: text({ min: 1 }),
  /** errors with the same one are counted together */
  fingerprint: text({ min: 1 }),
  message: text({ min: 1 }),
  networkContext: nullish(NetworkContextSchemaSchema),
  severity: matching(/^(warning|error|critical)$/),
  stackTrace: nullish(text()),
  timestamp: text(),
}));

/**
 * An absent deduplicated is read as false. reportId may be missing even when success is true.
 */
export const ClientErrorResponseSchema = object(() => ({
  /** the error was known */
  deduplicated: withDefault(boolean(), false),
  message: text(),
  reportId: nullish(text()),
  success: boolean(),
}));

/**
 * Each top error must be an object, but its keys and values are free, so check a field before
 * using it.
 */
export const ClientErrorStatsResponseSchema = object(() => ({
  byCategory: map(integer()),
  byEnvironment: map(integer()),
  bySeverity: map(integer()),
  errorsLast24H: integer(),
  errorsLast7D: integer(),
  topErrors: list(map(anything())),
  totalErrors: integer(),
}));

export const ContextSchemaSchema = object(() => ({
  appVersion: nullish(text()),
  env: nullish(text()),
  requestId: nullish(text()),
  route: nullish(text()),
  traceId: nullish(text()),
  tvId: nullish(text()),
  url: nullish(text()),
  /** only its hash is stored */
  userId: nullish(text()),
}));

/**
 * The number of lastRequests is not limited here, and the list may be absent.
 */
export const NetworkContextSchemaSchema = object(() => ({
  failedRequest: nullish(NetworkRequestSchemaSchema),
  /** the last five before the error */
  lastRequests: optional(list(NetworkRequestSchemaSchema)),
}));

/**
 * status may be null or absent, so a request that got no answer can still be described.
 */
export const NetworkRequestSchemaSchema = object(() => ({
  durationMs: nullish(integer()),
  error: nullish(text()),
  method: text(),
  status: nullish(integer()),
  timestamp: text(),
  /** without its secrets */
  url: text(),
}));
