// Free points that customers get every month.

import { boolean, integer, list, matching, nullish, object, optional, text, withDefault } from '../json';

/**
 * Describes plans of monthly points, the requests that store or assign them, and the answers that
 * report a grant run or the state of one user. planId links a plan, an assignment and a user's
 * allowance. Requests limit lengths and amounts, whereas the answers leave them open.
 */
export const AllowancePlanModelSchema = object(() => ({
  active: withDefault(boolean(), true),
  isDefault: withDefault(boolean(), false),
  monthlyPoints: integer(),
  name: text(),
  planId: text(),
  sortOrder: withDefault(integer(), 0),
}));

export const AllowancePlansResponseSchema = object(() => ({
  plans: optional(list(AllowancePlanModelSchema)),
}));

export const AllowanceRunResponseSchema = object(() => ({
  granted: withDefault(integer(), 0),
  period: text(),
  processed: withDefault(integer(), 0),
  skipped: withDefault(integer(), 0),
  totalPoints: withDefault(integer(), 0),
}));

export const AssignAllowanceRequestSchema = object(() => ({
  /** null takes the plan away */
  planId: nullish(text({ max: 200 })),
}));

/**
 * The brackets in the pattern make both anchors apply to each word; without them "small" would
 * match through its "all". A missing scope becomes "ids", so leaving it out does not widen the
 * request to everybody.
 */
export const BulkAssignAllowanceRequestSchema = object(() => ({
  planId: nullish(text({ max: 200 })),
  scope: withDefault(matching(/^(ids|all|unassigned)$/), 'ids'),
  /** only for the scope "ids" */
  userIds: optional(list(text(), { max: 5000 })),
}));

/** How many of the points lapse when the month turns. */
export const MyAllowanceResponseSchema = object(() => ({
  active: withDefault(boolean(), false),
  ineligibleReason: nullish(text()),
  monthlyPoints: withDefault(integer(), 0),
  planName: nullish(text()),
  remainingThisMonth: withDefault(integer(), 0),
  renewsOn: nullish(text()),
}));

/**
 * monthlyPoints may be 0 but not negative. planId is required here, unlike in
 * UpsertPointsPlanRequestSchema, where leaving it out creates a plan.
 */
export const UpsertAllowancePlanRequestSchema = object(() => ({
  active: withDefault(boolean(), true),
  isDefault: withDefault(boolean(), false),
  monthlyPoints: integer({ min: 0, max: 100000000 }),
  name: text({ min: 1, max: 120 }),
  planId: text({ min: 1, max: 200 }),
  sortOrder: withDefault(integer({ min: 0, max: 10000 }), 0),
}));

/**
 * A user without a plan is still a valid row: planId, planName and lastPeriod may be null, and
 * only userId has to be present.
 */
export const UserAllowanceModelSchema = object(() => ({
  eligible: withDefault(boolean(), false),
  grantedThisPeriod: withDefault(boolean(), false),
  ineligibleReason: nullish(text()),
  lastGrantedPoints: withDefault(integer(), 0),
  lastPeriod: nullish(text()),
  monthlyPoints: withDefault(integer(), 0),
  planId: nullish(text()),
  planName: nullish(text()),
  userId: text(),
}));
