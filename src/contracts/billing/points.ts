// Points, with which customers pay for generated art.

import { boolean, integer, list, nullish, number, object, optional, text, withDefault } from '../json';

/**
 * Describes the points a customer holds, the ledger of their changes, the plans that sell them and
 * the figures drawn from their use. The administrator's answer about a user nests the same balance
 * and history shapes that also stand alone. Balances cannot be below 0, while ledger changes are
 * signed. A grant has to be above 0, so points cannot be taken away through it.
 */
export const AdminGrantPointsRequestSchema = object(() => ({
  points: integer({ above: 0, max: 10000000 }),
  reason: text({ min: 1, max: 500 }),
}));

export const AdminUserPointsResponseSchema = object(() => ({
  balance: PointsBalanceResponseSchema,
  history: PointsHistoryResponseSchema,
  userId: text(),
}));

/**
 * pointsDelta is required and has no lower bound, so an entry can lower the balance as well as
 * raise it. usdCost and fxUsed are text, which keeps their decimals as written; convert them
 * before calculating, since + would join them as strings.
 */
export const LedgerEntryModelSchema = object(() => ({
  brlDeltaCents: withDefault(integer(), 0),
  chargeRef: nullish(text()),
  entryType: text(),
  /** reais for a dollar */
  fxUsed: nullish(text()),
  model: nullish(text()),
  pointsDelta: integer(),
  ts: nullish(text()),
  turnId: nullish(text()),
  usdCost: nullish(text()),
}));

/**
 * profitCents has no lower bound, so a loss of 5.00 can be sent as -500. marginPct may be null,
 * which keeps an unknown margin apart from one of 0 percent.
 */
export const PointsAnalyticsResponseSchema = object(() => ({
  activeUsers: withDefault(integer(), 0),
  costCents: withDefault(integer(), 0),
  generations: withDefault(integer(), 0),
  marginPct: nullish(number()),
  pointsGranted: withDefault(integer(), 0),
  /** held by customers and not spent yet */
  pointsOutstanding: withDefault(integer(), 0),
  pointsPurchased: withDefault(integer(), 0),
  pointsRefunded: withDefault(integer(), 0),
  pointsSpent: withDefault(integer(), 0),
  profitCents: withDefault(integer(), 0),
  revenueByMonth: optional(list(PointsUsagePointSchema)),
  revenueCents: withDefault(integer(), 0),
}));

export const PointsBalanceResponseSchema = object(() => ({
  currentBalance: withDefault(integer({ min: 0 }), 0),
  freeTrialAvailable: withDefault(boolean(), false),
  lifetimePurchased: withDefault(integer({ min: 0 }), 0),
}));

export const PointsHistoryResponseSchema = object(() => ({
  entries: optional(list(LedgerEntryModelSchema)),
  /** absent on the last page */
  nextCursor: nullish(text()),
}));

/**
 * A markupBps of 2500 is 25 percent; divide by 10000 to get the fraction 0.25.
 */
export const PointsPlanModelSchema = object(() => ({
  active: withDefault(boolean(), true),
  /** hundredths of a percent */
  markupBps: withDefault(integer({ min: 0 }), 0),
  name: text(),
  planId: text(),
  points: withDefault(integer({ min: 0 }), 0),
  priceCents: withDefault(integer({ min: 0 }), 0),
  sortOrder: withDefault(integer(), 0),
}));

export const PointsPlansResponseSchema = object(() => ({
  plans: optional(list(PointsPlanModelSchema)),
}));

export const PointsUsagePointSchema = object(() => ({
  costCents: withDefault(integer(), 0),
  month: text(),
  pointsSpent: withDefault(integer(), 0),
  revenueCents: withDefault(integer(), 0),
}));

/**
 * points and priceCents have to be above 0, so a plan can be neither empty nor free, and 1 is the
 * smallest value of both. The highest markupBps, 100000, is 1000 percent.
 */
export const UpsertPointsPlanRequestSchema = object(() => ({
  active: withDefault(boolean(), true),
  /** hundredths of a percent */
  markupBps: withDefault(integer({ min: 0, max: 100000 }), 0),
  name: text({ min: 1, max: 120 }),
  /** absent creates a plan */
  planId: nullish(text({ max: 200 })),
  points: integer({ above: 0, max: 100000000 }),
  priceCents: integer({ above: 0, max: 100000000 }),
  sortOrder: withDefault(integer({ min: 0, max: 10000 }), 0),
}));
