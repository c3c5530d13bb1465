// What customers do with what they are offered.

import { boolean, integer, list, nullish, object, oneOf, optional, text, withDefault } from '../json';

export const DimensionCountModelSchema = object(() => ({
  count: integer(),
  label: text(),
}));

/**
 * Only a number comes back, so a sender that gets 48 for a batch of 50 cannot tell which two were
 * not taken.
 */
export const EngagementAckSchema = object(() => ({
  accepted: integer(),
}));

/**
 * An empty batch is refused, so send nothing when no events are waiting.
 */
export const EngagementBatchRequestSchema = object(() => ({
  events: list(EngagementEventModelSchema, { min: 1, max: 50 }),
}));

/**
 * Here total is a field of its own and not a sum: parts of 2, 3, 1 and 4 sent without it leave
 * total at 0, not 10.
 */
export const EngagementCountsSchema = object(() => ({
  campaignMediaAi: withDefault(integer({ min: 0 }), 0),
  campaignMediaProduct: withDefault(integer({ min: 0 }), 0),
  campaignMediaUploaded: withDefault(integer({ min: 0 }), 0),
  encartePublished: withDefault(integer({ min: 0 }), 0),
  total: withDefault(integer({ min: 0 }), 0),
}));

/**
 * Both assetId and templateId may be null, so a reader cannot count on either. Only kind is
 * required.
 */
export const EngagementEventModelSchema = object(() => ({
  assetId: nullish(text({ max: 64 })),
  /** looked at it, or used it */
  kind: oneOf('click', 'apply'),
  reasons: optional(list(text(), { max: 8 })),
  source: nullish(text({ max: 32 })),
  templateId: nullish(text({ max: 64 })),
}));

/**
 * An empty object is enough for counts, because each field in it falls back to 0, but counts
 * itself must be sent.
 */
export const EngagementSummaryResponseSchema = object(() => ({
  activeClients: withDefault(integer({ min: 0 }), 0),
  counts: EngagementCountsSchema,
  periodEnd: text(),
  periodStart: text(),
}));

export const ItemMetricsOverviewResponseSchema = object(() => ({
  applies: withDefault(integer(), 0),
  byCnae: optional(list(DimensionCountModelSchema)),
  byNiche: optional(list(DimensionCountModelSchema)),
  byState: optional(list(DimensionCountModelSchema)),
  byWeekday: optional(list(DimensionCountModelSchema)),
  clicks: withDefault(integer(), 0),
  distinctUsers: withDefault(integer(), 0),
  kind: text(),
  publishes: withDefault(integer(), 0),
}));

/**
 * The breakdown lists and daily may be missing, which is not the same as empty. A windowDays of 0
 * can simply mean that the field was not sent.
 */
export const ItemMetricsResponseSchema = object(() => ({
  applies: withDefault(integer(), 0),
  byCnae: optional(list(DimensionCountModelSchema)),
  byNiche: optional(list(DimensionCountModelSchema)),
  byState: optional(list(DimensionCountModelSchema)),
  byWeekday: optional(list(DimensionCountModelSchema)),
  clicks: withDefault(integer(), 0),
  completed: withDefault(integer(), 0),
  daily: optional(list(App_Models_Http_ItemMetrics_DailyPointModelSchema)),
  distinctUsers: withDefault(integer(), 0),
  /** false when counted just now */
  fromSnapshot: withDefault(boolean(), false),
  itemId: text(),
  kind: text(),
  publishes: withDefault(integer(), 0),
  windowDays: withDefault(integer(), 0),
}));

/**
 * With only day sent, the point reads as a day with three zeros. As day is plain text, its form is
 * not checked.
 */
export const App_Models_Http_ItemMetrics_DailyPointModelSchema = object(() => ({
  applies: withDefault(integer(), 0),
  clicks: withDefault(integer(), 0),
  day: text(),
  publishes: withDefault(integer(), 0),
}));
