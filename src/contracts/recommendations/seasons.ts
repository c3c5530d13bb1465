// Holidays, harvests and sales that bring products forward.

import {
  boolean,
  dateTime,
  integer,
  list,
  matching,
  nullish,
  number,
  object,
  optional,
  text,
  withDefault,
} from '../json';

export const CommercialMomentListResponseSchema = object(() => ({
  items: optional(list(CommercialMomentProductsModelSchema)),
}));

/** The categories that a date promotes in one kind of business. */
export const CommercialMomentProductsModelSchema = object(() => ({
  adminNote: nullish(text()),
  categoryIds: optional(list(text())),
  momentKey: text(),
  /** "__all__" for every niche */
  niche: withDefault(text(), '__all__'),
  weight: withDefault(integer({ min: 0, max: 100 }), 20),
}));

export const HarvestCalendarEntryModelSchema = object(() => ({
  adminOverride: withDefault(boolean(), false),
  categoryId: text(),
  months: optional(list(integer())),
  peakMonths: optional(list(integer())),
  region: text(),
  source: withDefault(text(), 'ceagesp'),
}));

export const HarvestCalendarListResponseSchema = object(() => ({
  items: optional(list(HarvestCalendarEntryModelSchema)),
}));

export const SeasonGroupModelSchema = object(() => ({
  key: text(),
  label: text(),
  order: integer(),
}));

export const SeasonMomentModelSchema = object(() => ({
  end: text(),
  group: withDefault(text(), 'retail'),
  groupLabel: withDefault(text(), ''),
  icon: text(),
  key: text(),
  label: text(),
  movable: boolean(),
  priority: integer(),
  seasonalCategoryId: withDefault(text(), ''),
  seasonality: SeasonalityModelSchema,
  start: text(),
}));

export const SeasonalCalendarResponseSchema = object(() => ({
  groups: optional(list(SeasonGroupModelSchema)),
  moments: optional(list(SeasonMomentModelSchema)),
  year: integer(),
}));

export const SeasonalGroupModelSchema = object(() => ({
  defaultFactor: number(),
  effectiveFactor: number(),
  group: text(),
  label: text(),
  momentCount: integer(),
  overrideFactor: nullish(number()),
}));

/** The badge that a product wears in its season. */
export const SeasonalMarkModelSchema = object(() => ({
  active: withDefault(boolean(), false),
  icon: withDefault(text(), ''),
  kind: withDefault(text(), ''),
  label: withDefault(text(), ''),
}));

/** How much each sign of the season counts; 0 switches it off. */
export const SeasonalProductConfigModelSchema = object(() => ({
  climateWeight: withDefault(number({ min: 0, max: 3 }), 1),
  commercialWeight: withDefault(number({ min: 0, max: 3 }), 1),
  harvestWeight: withDefault(number({ min: 0, max: 3 }), 1),
  learnedWeight: withDefault(number({ min: 0, max: 3 }), 1),
  weekdayWeight: withDefault(number({ min: 0, max: 3 }), 1),
}));

/** Every year from start to end, over the turn of the year when end comes first. */
export const SeasonalityDateRangeModelSchema = object(() => ({
  /** MM-DD */
  end: matching(/^\d{2}-\d{2}$/),
  /** MM-DD */
  start: matching(/^\d{2}-\d{2}$/),
}));

/** When all of it is empty, the item fits any day. */
export const SeasonalityModelSchema = object(() => ({
  dateRanges: optional(list(SeasonalityDateRangeModelSchema)),
  months: optional(list(integer())),
  priority: withDefault(integer({ min: 0, max: 100 }), 0),
  weekdays: optional(list(integer())),
  weekend: withDefault(boolean(), false),
}));

export const SeasonalityReviewItemModelSchema = object(() => ({
  categoryId: text(),
  flaggedAt: nullish(dateTime()),
  momentKey: text(),
  niche: text(),
  reason: nullish(text()),
  resolvedAt: nullish(dateTime()),
  resolvedBy: nullish(text()),
  status: text(),
}));

export const SeasonalityReviewListResponseSchema = object(() => ({
  items: optional(list(SeasonalityReviewItemModelSchema)),
}));

export const UpsertCommercialMomentRequestSchema = object(() => ({
  adminNote: nullish(text({ max: 500 })),
  categoryIds: optional(list(text())),
  /** "__all__" for every niche */
  niche: withDefault(text(), '__all__'),
  weight: withDefault(integer({ min: 0, max: 100 }), 20),
}));

export const UpsertHarvestCalendarRequestSchema = object(() => ({
  months: optional(list(integer())),
  peakMonths: optional(list(integer())),
  region: text(),
}));
