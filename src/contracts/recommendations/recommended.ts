// What customers are offered first, and when they should publish it.

import { AITemplateModelSchema } from '../ai/templates';
import { EditorAssetResponseSchema } from '../editor/assets';
import { boolean, integer, list, nullish, number, object, optional, text, withDefault } from '../json';
import { ColorWeightsModelSchema } from './palettes';
import { GeoWeightsModelSchema } from './places';

/**
 * The fields sit in a function because AnticipationSuggestionModelSchema is declared further down;
 * reading it while this statement runs would throw a ReferenceError.
 */
export const AnticipationResponseSchema = object(() => ({
  referenceDate: text(),
  suggestions: optional(list(AnticipationSuggestionModelSchema)),
}));

/** When to publish for a coming holiday or sale. */
export const AnticipationSuggestionModelSchema = object(() => ({
  affinity: withDefault(number(), 1),
  daysUntilEvent: integer(),
  eventDate: text(),
  key: text(),
  label: text(),
  leadDays: integer(),
  reason: text(),
  share: withDefault(number(), 0),
  suggestedPublishDate: text(),
  tier: text(),
  windowEnd: text(),
  windowStart: text(),
}));

/** Days ahead, by importance of the date. */
export const AnticipationWeightsModelSchema = object(() => ({
  majorDays: withDefault(integer({ min: 0, max: 90 }), 21),
  microDays: withDefault(integer({ min: 0, max: 90 }), 3),
  midDays: withDefault(integer({ min: 0, max: 90 }), 10),
}));

/**
 * The three weight groups may be null or absent, and their own defaults count only once a group is
 * given: an empty anticipation object yields 21, 10 and 3 days, a null one yields no days here.
 * Each quota is a fraction bounded by itself; their sum is not checked.
 */
export const RecommendationConfigModelSchema = object(() => ({
  anticipation: nullish(AnticipationWeightsModelSchema),
  color: nullish(ColorWeightsModelSchema),
  /** share of surprises, against showing ever the same */
  explorationQuota: withDefault(number({ min: 0, max: 1 }), 0.25),
  /** share of art that fits any time */
  genericQuota: withDefault(number({ min: 0, max: 1 }), 0.3),
  geo: nullish(GeoWeightsModelSchema),
}));

/**
 * Being spread first, the template's fields give way to any field of the same name below.
 */
export const RecommendedAITemplateModelSchema = object(() => ({
  ...AITemplateModelSchema.fields(),
  isFallback: withDefault(boolean(), false),
  isGeoMatch: withDefault(boolean(), false),
  reasons: optional(list(text())),
  score: withDefault(integer(), 0),
}));

/**
 * An answer without referenceDate is accepted and reads as an empty text, so check for that before
 * parsing it as a date.
 */
export const RecommendedAITemplatesResponseSchema = object(() => ({
  referenceDate: withDefault(text(), ''),
  templates: optional(list(RecommendedAITemplateModelSchema)),
}));

/**
 * Carries the same ranking fields as a recommended template, except isGeoMatch.
 */
export const RecommendedAssetModelSchema = object(() => ({
  ...EditorAssetResponseSchema.fields(),
  isFallback: withDefault(boolean(), false),
  reasons: optional(list(text())),
  score: withDefault(integer(), 0),
}));

/**
 * Here referenceDate is required, unlike in the answer for templates.
 */
export const RecommendedAssetsResponseSchema = object(() => ({
  assets: optional(list(RecommendedAssetModelSchema)),
  referenceDate: text(),
}));
