// The state of the server and how fast it answers.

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
  openObject,
  optional,
  strictObject,
  text,
  withDefault,
} from '../json';

/**
 * Four schemas used here are declared further down, and a const cannot be read before its own line
 * has run. The function round the fields puts that reading off until it is called; a plain object
 * literal in its place would fail while the module loads. The whole file relies on this, since its
 * schemas stand in alphabetical order and not in order of use.
 */
export const AdminDashboardMetricsSchema = object(() => ({
  emitterStatus: EmitterStatusSchema,
  errorRate: number({ min: 0, max: 100 }),
  generatedAt: dateTime(),
  period: text(),
  responseTimes: ResponseTimeDataSchema,
  slowestEndpoints: optional(list(EndpointMetricSchema)),
  systemHealth: SystemHealthResponseSchema,
  topEndpoints: optional(list(EndpointMetricSchema)),
  totalErrors: integer({ min: 0 }),
  totalRequests: integer({ min: 0 }),
}));

/** Each kind of cache adds figures of its own. */
export const CacheHealthResponseSchema = openObject(() => ({
  status: text(),
}));

/**
 * A component that could not be timed can still be reported, since latencyMs may be null or
 * missing while name and status may not. The three status words are written out again in
 * overallStatus and in HealthResponseSchema, so a fourth word has to be added in each place.
 */
export const ComponentHealthSchema = object(() => ({
  details: nullish(text()),
  latencyMs: nullish(number()),
  name: text(),
  status: oneOf('healthy', 'degraded', 'unhealthy'),
}));

/**
 * A reply without success is read as true. There is no such fallback for data, which must be
 * there.
 */
export const DashboardMetricsResponseSchema = object(() => ({
  data: AdminDashboardMetricsSchema,
  success: withDefault(boolean(), true),
}));

/** The queue through which the server stores its metrics. */
export const EmitterStatusSchema = object(() => ({
  active: boolean(),
  batchesCommitted: integer({ min: 0 }),
  /** the queue was full */
  eventsDiscarded: integer({ min: 0 }),
  eventsProcessed: integer({ min: 0 }),
  lastBatchAt: nullish(dateTime()),
  queueMaxSize: integer({ min: 0 }),
  queueSize: integer({ min: 0 }),
  uptimeSeconds: number({ min: 0 }),
}));

export const EmitterStatusResponseSchema = object(() => ({
  data: EmitterStatusSchema,
  success: withDefault(boolean(), true),
}));

/**
 * A 0 in errorCount or errorRate can mean no errors or that the field was left out. The response
 * times have no fallback, and their order, such as p50 below p95, is not checked.
 */
export const EndpointMetricSchema = object(() => ({
  avgResponseTimeMs: number({ min: 0 }),
  endpoint: text(),
  /** answers from 400 up */
  errorCount: withDefault(integer({ min: 0 }), 0),
  errorRate: withDefault(number({ min: 0, max: 100 }), 0),
  maxResponseTimeMs: number({ min: 0 }),
  method: text(),
  minResponseTimeMs: number({ min: 0 }),
  p50ResponseTimeMs: number({ min: 0 }),
  p95ResponseTimeMs: number({ min: 0 }),
  p99ResponseTimeMs: number({ min: 0 }),
  requestCount: integer({ min: 0 }),
}));

/**
 * The timestamps are plain text with the zone in a field beside each, so read the two together
 * before comparing moments.
 */
export const HealthResponseSchema = strictObject(() => ({
  commitSha: nullish(text()),
  /** São Paulo time */
  deployTimestamp: nullish(text()),
  deployTimezone: nullish(text()),
  environment: text(),
  message: text(),
  profile: nullish(text()),
  /** São Paulo time */
  startupTimestamp: nullish(text()),
  startupTimezone: nullish(text()),
  status: oneOf('healthy', 'unhealthy', 'degraded'),
  version: text(),
}));

/**
 * Here status is free text, unlike in HealthResponseSchema, so code that branches on it needs a
 * case for unknown words.
 */
export const HealthStatusSchema = object(() => ({
  components: map(map(anything())),
  deployTimestamp: nullish(text()),
  deployTimezone: nullish(text()),
  environment: text(),
  startupTimestamp: nullish(text()),
  startupTimezone: nullish(text()),
  status: text(),
  timestamp: dateTime(),
  version: text(),
}));

/**
 * Spreading fields() copies the fields alone, so the kind of object is chosen again here. A field
 * added to HealthResponseSchema turns up in this reply too.
 */
export const ReadinessResponseSchema = strictObject(() => ({
  ...HealthResponseSchema.fields(),
  /** by component: "ok", "error" or more about it */
  details: optional(map(anything())),
  features: list(text()),
}));

/**
 * Each of the four speed counts falls back to 0 by itself, so their sum need not reach
 * totalRequests. With fastCount 90 sent alone and totalRequests 100, the counts add up to 90 and
 * the data still passes.
 */
export const ResponseTimeDataSchema = object(() => ({
  avgMs: number({ min: 0 }),
  fastCount: withDefault(integer({ min: 0 }), 0),
  maxMs: number({ min: 0 }),
  minMs: number({ min: 0 }),
  normalCount: withDefault(integer({ min: 0 }), 0),
  p50Ms: number({ min: 0 }),
  p95Ms: number({ min: 0 }),
  p99Ms: number({ min: 0 }),
  period: text(),
  slowCount: withDefault(integer({ min: 0 }), 0),
  totalRequests: integer({ min: 0 }),
  verySlowCount: withDefault(integer({ min: 0 }), 0),
}));

export const ResponseTimesResponseSchema = object(() => ({
  data: ResponseTimeDataSchema,
  success: withDefault(boolean(), true),
}));

/**
 * Both cassandra and firestore are required, so a server that stops sending the older name fails
 * this check.
 */
export const SystemHealthResponseSchema = object(() => ({
  activeWorkers: integer({ min: 0 }),
  cassandra: ComponentHealthSchema,
  cpuPercent: number({ min: 0, max: 100 }),
  emitter: ComponentHealthSchema,
  /** the same as cassandra, for older readers */
  firestore: ComponentHealthSchema,
  memoryPercent: number({ min: 0, max: 100 }),
  memoryUsedMb: number({ min: 0 }),
  overallStatus: oneOf('healthy', 'degraded', 'unhealthy'),
  redis: ComponentHealthSchema,
  redisConnections: integer({ min: 0 }),
  timestamp: dateTime(),
}));

export const SystemHealthResponseWrapperSchema = object(() => ({
  data: SystemHealthResponseSchema,
  success: withDefault(boolean(), true),
}));

export const TopEndpointsResponseSchema = object(() => ({
  data: list(EndpointMetricSchema),
  success: withDefault(boolean(), true),
  total: integer({ min: 0 }),
}));
