// What customers are offered first, and when they should publish it.

import { AITemplateFieldModelSchema } from '../ai/templates';
import {
  boolean,
  dateTime,
  integer,
  list,
  nullish,
  number,
  object,
  optional,
  text,
  withDefault,
} from '../json';
import { ColorWeightsModelSchema } from './palettes';
import { GeoTargetingModelSchema, GeoWeightsModelSchema } from './places';
import { SeasonalMarkModelSchema, SeasonalityModelSchema } from './seasons';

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

/** Left out of a campaign's run. */
export const ExcludedProductModelSchema = object(() => ({
  productKey: text(),
  reason: text(),
}));

export const ExclusionCountModelSchema = object(() => ({
  count: integer(),
  reason: text(),
}));

export const RecommendationConfigModelSchema = object(() => ({
  anticipation: nullish(AnticipationWeightsModelSchema),
  color: nullish(ColorWeightsModelSchema),
  /** share of surprises, against showing ever the same */
  explorationQuota: withDefault(number({ min: 0, max: 1 }), 0.25),
  /** share of art that fits any time */
  genericQuota: withDefault(number({ min: 0, max: 1 }), 0.3),
  geo: nullish(GeoWeightsModelSchema),
}));

export const RecommendedAITemplateModelSchema = object(() => ({
  active: withDefault(boolean(), true),
  baseImageHeight: nullish(integer()),
  baseImageUrl: withDefault(text(), ''),
  baseImageWidth: nullish(integer()),
  catalog: optional(list(AITemplateFieldModelSchema)),
  categoryIds: optional(list(text())),
  description: withDefault(text(), ''),
  geoTargeting: optional(GeoTargetingModelSchema),
  isFallback: withDefault(boolean(), false),
  isGeoMatch: withDefault(boolean(), false),
  name: text(),
  niche: withDefault(text(), ''),
  niches: optional(list(text())),
  orientation: withDefault(text(), 'landscape'),
  reasons: optional(list(text())),
  score: withDefault(integer(), 0),
  seasonality: optional(SeasonalityModelSchema),
  sortOrder: withDefault(integer(), 0),
  suggestionsEnabled: withDefault(boolean(), true),
  templateId: text(),
  thumbnailUrl: nullish(text()),
}));

export const RecommendedAITemplatesResponseSchema = object(() => ({
  referenceDate: withDefault(text(), ''),
  templates: optional(list(RecommendedAITemplateModelSchema)),
}));

export const RecommendedAssetModelSchema = object(() => ({
  assetId: text(),
  barcode: nullish(text()),
  category: nullish(text()),
  categoryIds: optional(list(text())),
  createdAt: nullish(dateTime()),
  createdBy: nullish(text()),
  description: nullish(text()),
  feedImageUrl: nullish(text()),
  geoTargeting: optional(GeoTargetingModelSchema),
  heroCropUrl: nullish(text()),
  imageUrl: text(),
  images: optional(list(text())),
  isFallback: withDefault(boolean(), false),
  isGeoMatch: withDefault(boolean(), false),
  kind: text(),
  landscapeImageUrl: nullish(text()),
  name: text(),
  narrationName: nullish(text()),
  niche: nullish(text()),
  niches: optional(list(text())),
  portraitImageUrl: nullish(text()),
  priceDecimals: nullish(text()),
  priceInt: nullish(text()),
  reasons: optional(list(text())),
  score: withDefault(integer(), 0),
  seasonal: nullish(SeasonalMarkModelSchema),
  seasonality: optional(SeasonalityModelSchema),
  status: withDefault(text(), 'active'),
  tags: optional(list(text())),
  templateIds: optional(list(text())),
  thumbnailUrl: nullish(text()),
  unit: nullish(text()),
  updatedAt: nullish(dateTime()),
  variationNames: optional(list(text())),
}));

export const RecommendedAssetsResponseSchema = object(() => ({
  assets: optional(list(RecommendedAssetModelSchema)),
  referenceDate: text(),
}));
