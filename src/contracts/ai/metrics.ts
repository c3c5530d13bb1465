// What generated art costs, earns and saves.

import { boolean, integer, list, number, object, optional, text, withDefault } from '../json';

/**
 * Describes the reports on generated art, those on art that was used again, and the settings for
 * what operations cost. In both kinds of report a summary holds totals next to lists of rows,
 * grouped by day, template or user, and in one case by model. A grouped row must have the key of
 * its group, while its figures fall back to 0. Amounts in cents are integers, so 12.34 travels as
 * 1234. The summaries use row schemas that are declared below them, which works because the fields
 * are given as functions. Nothing here checks that rows add up to their totals.
 */
export const AIMetricsDayPointSchema = object(() => ({
  costBrlCents: withDefault(integer(), 0),
  day: text(),
  generations: withDefault(integer(), 0),
  publishes: withDefault(integer(), 0),
  revenueBrlCents: withDefault(integer(), 0),
  suggestions: withDefault(integer(), 0),
}));

/**
 * A row has cost and points but no revenue, so the profit of a model cannot be read from it.
 * Points and cents are different units and must not be added.
 */
export const AIMetricsModelRowSchema = object(() => ({
  costBrlCents: withDefault(integer(), 0),
  generations: withDefault(integer(), 0),
  model: text(),
  points: withDefault(integer(), 0),
  suggestions: withDefault(integer(), 0),
}));

/**
 * Administrators' counts and the users' money have fields of their own beside the general ones, so
 * choose the matching pair when comparing: userRevenueBrlCents goes with userCostBrlCents. Profits
 * have no lower bound, as a revenue of 500 and a cost of 800 make -300. The totals fall back to 0,
 * which may therefore mean "not sent", whereas the lists stay absent and need a fallback. This
 * shape does not tell whether costBrlCents contains feedbackVisionCostBrlCents, so do not add them
 * up on its strength alone.
 */
export const AIMetricsSummaryResponseSchema = object(() => ({
  adminGenerations: withDefault(integer(), 0),
  adminSuggestions: withDefault(integer(), 0),
  byModel: optional(list(AIMetricsModelRowSchema)),
  byTemplate: optional(list(AIMetricsTemplateRowSchema)),
  byUser: optional(list(AIMetricsUserRowSchema)),
  costBrlCents: withDefault(integer(), 0),
  dailySeries: optional(list(AIMetricsDayPointSchema)),
  feedbackVisionCalls: withDefault(integer(), 0),
  feedbackVisionCostBrlCents: withDefault(integer(), 0),
  generationsBlockedNoPoints: withDefault(integer(), 0),
  /** refused, as a required field was empty */
  generationsBlockedRequired: withDefault(integer(), 0),
  generationsCompleted: withDefault(integer(), 0),
  generationsFailed: withDefault(integer(), 0),
  /** answered with art that existed already */
  generationsReused: withDefault(integer(), 0),
  pointsSpent: withDefault(integer(), 0),
  profitBrlCents: withDefault(integer(), 0),
  publishes: withDefault(integer(), 0),
  referenceImageCharges: withDefault(integer(), 0),
  referenceImagePoints: withDefault(integer(), 0),
  referenceImageRevenueBrlCents: withDefault(integer(), 0),
  reuseSavingsBrlCents: withDefault(integer(), 0),
  revenueBrlCents: withDefault(integer(), 0),
  suggestions: withDefault(integer(), 0),
  suggestionsDisabledCount: withDefault(integer(), 0),
  userCostBrlCents: withDefault(integer(), 0),
  userPointsSpent: withDefault(integer(), 0),
  userProfitBrlCents: withDefault(integer(), 0),
  userRevenueBrlCents: withDefault(integer(), 0),
}));

/**
 * Of these figures only completionRate may have a fraction. Its scale is not fixed here, as 0.75
 * and 75 would both pass for 3 completed out of 4 attempts. Runs that were blocked and runs that
 * failed are counted apart, so a sum of unsuccessful ones needs blockedNoPoints, blockedRequired
 * and failed.
 */
export const AIMetricsTemplateRowSchema = object(() => ({
  attempts: withDefault(integer(), 0),
  blockedNoPoints: withDefault(integer(), 0),
  /** refused, as a required field was empty */
  blockedRequired: withDefault(integer(), 0),
  completed: withDefault(integer(), 0),
  completionRate: withDefault(number(), 0),
  failed: withDefault(integer(), 0),
  points: withDefault(integer(), 0),
  publishes: withDefault(integer(), 0),
  suggestions: withDefault(integer(), 0),
  templateId: text(),
  templateName: withDefault(text(), ''),
  thumbnailUrl: withDefault(text(), ''),
}));

/**
 * Identify a user by userId, as email and name may both be empty. A row without isAdmin counts as
 * a customer's, which matters when administrators are filtered out.
 */
export const AIMetricsUserRowSchema = object(() => ({
  costBrlCents: withDefault(integer(), 0),
  email: withDefault(text(), ''),
  generations: withDefault(integer(), 0),
  isAdmin: withDefault(boolean(), false),
  name: withDefault(text(), ''),
  points: withDefault(integer(), 0),
  suggestions: withDefault(integer(), 0),
  userId: text(),
}));

/** Which operations cost points, and how many. */
export const AIPricingConfigModelSchema = object(() => ({
  curationRefundEnabled: withDefault(boolean(), false),
  curationRefundPoints: withDefault(integer({ min: 0, max: 10000 }), 0),
  describePoints: withDefault(integer({ min: 0, max: 10000 }), 2),
  feedbackCompensationEnabled: withDefault(boolean(), true),
  feedbackVisionEnabled: withDefault(boolean(), true),
  freeCampaignEnabled: withDefault(boolean(), false),
  freeCampaignsPerPeriod: withDefault(integer({ min: 0, max: 100 }), 1),
  generationEnabled: withDefault(boolean(), true),
  /** text, so that it keeps its precision */
  generationMarkup: withDefault(text({ max: 20 }), '1'),
  generationMinPoints: withDefault(integer({ min: 0, max: 1000000 }), 100),
  musicBasePoints: withDefault(integer({ min: 0, max: 100000 }), 200),
  musicCostUsd: withDefault(text({ max: 20 }), '0'),
  musicEnabled: withDefault(boolean(), true),
  musicMarkup: withDefault(text({ max: 20 }), '2.5'),
  referenceImageEnabled: withDefault(boolean(), false),
  referenceImagePoints: withDefault(integer({ min: 0, max: 10000 }), 0),
  suggestionEnabled: withDefault(boolean(), true),
  suggestionPoints: withDefault(integer({ min: 0, max: 10000 }), 1),
}));

/**
 * The total is read as sent and not calculated. With 30 generationPoints, 5 suggestionPoints and
 * no totalPoints, the parsed total is 0 and not 35.
 */
export const AISpendSummaryModelSchema = object(() => ({
  generationPoints: withDefault(integer(), 0),
  suggestionPoints: withDefault(integer(), 0),
  totalPoints: withDefault(integer(), 0),
}));

/** What a later count of older generations added to the metrics. */
export const ReconcileResponseSchema = object(() => ({
  errors: withDefault(integer(), 0),
  generationsRecorded: withDefault(integer(), 0),
  skippedExisting: withDefault(integer(), 0),
  suggestionsRecorded: withDefault(integer(), 0),
  usersScanned: withDefault(integer(), 0),
}));

/** A customer whose art others used again. */
export const ReuseBaseUserRowSchema = object(() => ({
  email: withDefault(text(), ''),
  name: withDefault(text(), ''),
  reuses: withDefault(integer(), 0),
  savedBrlCents: withDefault(integer(), 0),
  userId: text(),
}));

/** Art that was used again in place of a new generation. */
export const ReuseSavingEventRowSchema = object(() => ({
  baseUserEmail: withDefault(text(), ''),
  baseUserId: withDefault(text(), ''),
  baseUserName: withDefault(text(), ''),
  colors: optional(list(text())),
  imageUrl: withDefault(text(), ''),
  points: withDefault(integer(), 0),
  savedBrlCents: withDefault(integer(), 0),
  templateId: withDefault(text(), ''),
  templateName: withDefault(text(), ''),
  ts: text(),
  turnId: withDefault(text(), ''),
  userEmail: withDefault(text(), ''),
  userId: withDefault(text(), ''),
  userName: withDefault(text(), ''),
}));

/**
 * Days that are missing from the list are not filled in here, so a chart has to supply 0 for them
 * itself.
 */
export const ReuseSavingsDayPointSchema = object(() => ({
  day: text(),
  reuses: withDefault(integer(), 0),
  savedBrlCents: withDefault(integer(), 0),
}));

/**
 * The average is a whole number of cents and so may be rounded: 1000 cents saved by 3 reuses come
 * to 333, and 3 times 333 is only 999. Use totalSavedBrlCents for sums instead of multiplying the
 * average. The four lists may be absent, also when totalReuses is above 0.
 */
export const ReuseSavingsSummaryResponseSchema = object(() => ({
  avgSavedBrlCents: withDefault(integer(), 0),
  byBaseUser: optional(list(ReuseBaseUserRowSchema)),
  byTemplate: optional(list(ReuseTemplateRowSchema)),
  dailySeries: optional(list(ReuseSavingsDayPointSchema)),
  recentEvents: optional(list(ReuseSavingEventRowSchema)),
  totalReuses: withDefault(integer(), 0),
  totalRevenueBrlCents: withDefault(integer(), 0),
  totalSavedBrlCents: withDefault(integer(), 0),
  uniqueBaseArts: withDefault(integer(), 0),
}));

/**
 * Both thumbnailUrl and templateName fall back to an empty text, not to null, so check for that
 * before showing an image or a name.
 */
export const ReuseTemplateRowSchema = object(() => ({
  reuses: withDefault(integer(), 0),
  savedBrlCents: withDefault(integer(), 0),
  templateId: text(),
  templateName: withDefault(text(), ''),
  thumbnailUrl: withDefault(text(), ''),
}));
