// Each run of a campaign puts new art on the screens.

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
  optional,
  text,
  withDefault,
} from '../json';

/**
 * Describes what is told about campaign runs: their listing, triggering, rollback and health. The
 * runKey links them: triggering returns one, a run carries it, and a rollback can aim at it
 * through targetRunKey. The field functions are called at a schema's first use and not while the
 * module loads, which is why the list may refer to the run schema declared below it; evaluated at
 * once, that reference would throw.
 */
export const CampaignRunListResponseSchema = object(() => ({
  items: optional(list(CampaignRunResponseSchema)),
  total: withDefault(integer(), 0),
}));

/**
 * runAt is required but resolvedAt is not, so a run can be read before its products are resolved.
 * The maps in resolved and stats take any value, so code that reads them has to check the types
 * itself.
 */
export const CampaignRunResponseSchema = object(() => ({
  campaignId: text(),
  error: nullish(text()),
  /** products that could not take part, and why */
  excluded: optional(list(ExcludedProductModelSchema)),
  resolved: optional(list(map(anything()))),
  resolvedAt: nullish(dateTime()),
  runAt: dateTime(),
  runKey: text(),
  state: text(),
  stats: optional(map(anything())),
  windowEnd: nullish(text()),
  windowStart: nullish(text()),
}));

/** Left out of a campaign's run. */
export const ExcludedProductModelSchema = object(() => ({
  productKey: text(),
  reason: text(),
}));

export const ExclusionCountModelSchema = object(() => ({
  count: integer(),
  reason: text(),
}));

export const RollbackRunRequestSchema = object(() => ({
  /** absent goes back by one */
  targetRunKey: nullish(text({ max: 64 })),
}));

/**
 * An error is an ordinary field, so a failed rollback parses too. Look at it before using
 * restoredRunKey, which may be null, or the counts, where 0 may only be the default.
 */
export const RollbackRunResponseSchema = object(() => ({
  campaignId: text(),
  /** art that comes back to the screens */
  entering: withDefault(integer(), 0),
  error: nullish(text()),
  leaving: withDefault(integer(), 0),
  restoredCount: withDefault(integer(), 0),
  restoredRunKey: nullish(text()),
}));

export const RunHealthItemSchema = object(() => ({
  at: nullish(dateTime()),
  campaignId: text(),
  published: withDefault(integer(), 0),
  reason: withDefault(text(), ''),
  state: text(),
}));

/**
 * Only windowHours is required. The rate is a number rather than an integer, since a share of runs
 * need not be whole.
 */
export const RunHealthResponseSchema = object(() => ({
  alert: withDefault(boolean(), false),
  failed: withDefault(integer(), 0),
  failureRate: withDefault(number(), 0),
  needsReview: withDefault(integer(), 0),
  problems: optional(list(RunHealthItemSchema)),
  succeeded: withDefault(integer(), 0),
  total: withDefault(integer(), 0),
  windowHours: integer(),
}));

/**
 * The window is held twice, as plain texts in startDate and endDate and as dateTime values in
 * startsAt and endsAt. All are required, and the schema does not compare them.
 */
export const RunWindowModelSchema = object(() => ({
  endDate: text(),
  endsAt: dateTime(),
  key: text(),
  startDate: text(),
  startsAt: dateTime(),
}));

/**
 * An answer with alreadyExisted set is not a failure: it names a run that was there before, so do
 * not count each answer as a new run.
 */
export const TriggerRunResponseSchema = object(() => ({
  alreadyExisted: withDefault(boolean(), false),
  campaignId: text(),
  /** art that comes to the screens */
  entering: withDefault(integer(), 0),
  error: nullish(text()),
  excluded: optional(list(ExcludedProductModelSchema)),
  kept: withDefault(integer(), 0),
  /** art that goes */
  leaving: withDefault(integer(), 0),
  publishedCount: withDefault(integer(), 0),
  resolvedCount: withDefault(integer(), 0),
  runKey: text(),
  state: text(),
}));
