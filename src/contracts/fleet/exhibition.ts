// How often media were shown.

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

/**
 * The view is required and has no default. Both views share one row schema, so the branch fields
 * of a row may be absent or null whichever view is named.
 */
export const ExhibitionReportResponseSchema = object(() => ({
  networkId: text(),
  periodEnd: text(),
  periodStart: text(),
  rows: optional(list(ExhibitionReportRowSchema)),
  totals: optional(ExhibitionReportTotalsSchema),
  /** per media over the whole network, or per branch */
  view: oneOf('consolidated', 'by_cnpj'),
}));

/**
 * Missing counters become 0 and negative ones refuse the row. The schema does not check that
 * completed, skipped and failed plays add up to playCount.
 */
export const ExhibitionReportRowSchema = object(() => ({
  branchName: nullish(text()),
  branchUserId: nullish(text()),
  cnpj: nullish(text()),
  completedCount: withDefault(integer({ min: 0 }), 0),
  errorCount: withDefault(integer({ min: 0 }), 0),
  mediaId: text(),
  mediaTitle: nullish(text()),
  periodEnd: text(),
  periodStart: text(),
  playCount: withDefault(integer({ min: 0 }), 0),
  skippedCount: withDefault(integer({ min: 0 }), 0),
  totalViewSeconds: withDefault(integer({ min: 0 }), 0),
}));

/**
 * Carries no completed, skipped or error counts; if sent, they are dropped.
 */
export const ExhibitionReportTotalsSchema = object(() => ({
  branchCount: withDefault(integer({ min: 0 }), 0),
  mediaCount: withDefault(integer({ min: 0 }), 0),
  playCount: withDefault(integer({ min: 0 }), 0),
  totalViewSeconds: withDefault(integer({ min: 0 }), 0),
}));

/**
 * playCount and viewSeconds must be sent, while the other counters fall back to 0. No lower limit
 * is set here, unlike in the report rows.
 */
export const MediaMetricItemSchema = object(() => ({
  completedCount: withDefault(integer(), 0),
  errorCount: withDefault(integer(), 0),
  id: text(),
  lastEndedAt: nullish(text()),
  lastStartedAt: nullish(text()),
  lastStatus: nullish(text()),
  playCount: integer(),
  skippedCount: withDefault(integer(), 0),
  title: nullish(text()),
  url: nullish(text()),
  viewSeconds: integer(),
}));

/**
 * A rate that is left out becomes 0, the same as a measured rate of 0. The schema sets no upper or
 * lower limit on the rates.
 */
export const MetricsAggregatesSchema = object(() => ({
  completedCount: withDefault(integer(), 0),
  completionRate: withDefault(number(), 0),
  errorCount: withDefault(integer(), 0),
  errorRate: withDefault(number(), 0),
  lastMediaId: nullish(text()),
  /** plays cut short against all plays */
  skipRate: withDefault(number(), 0),
  skippedCount: withDefault(integer(), 0),
  totalPlays: integer(),
  totalViewSeconds: integer(),
}));

/**
 * Each item in medias carries an id of its own, which is not compared with its key in the map.
 * indexBuilding may be absent or null, so test it for true.
 */
export const MetricsDataSchema = object(() => ({
  aggregates: MetricsAggregatesSchema,
  createdAt: nullish(text()),
  /** the figures are not complete yet */
  indexBuilding: nullish(boolean()),
  medias: map(MediaMetricItemSchema),
  updatedAt: text(),
}));

/**
 * A closed list: "30d" is refused.
 */
export const MetricsPeriodSchema = oneOf('1h', '6h', '24h', '7d');

/**
 * A screen without a status counts as offline, but null or any other word refuses the row.
 */
export const TVExhibitionRowSchema = object(() => ({
  lastSeen: nullish(text()),
  mediaCount: withDefault(integer({ min: 0 }), 0),
  networkId: nullish(text()),
  networkName: nullish(text()),
  ownerId: nullish(text()),
  ownerName: nullish(text()),
  playCount: withDefault(integer({ min: 0 }), 0),
  status: withDefault(oneOf('online', 'offline'), 'offline'),
  totalViewSeconds: withDefault(integer({ min: 0 }), 0),
  tvId: text(),
  tvName: nullish(text()),
}));

/**
 * data is required even when success is false, unlike in the device health answer.
 */
export const TVMetricsResponseSchema = object(() => ({
  data: MetricsDataSchema,
  success: boolean(),
}));
