// Completes titles, categories and formats of many catalogue items at once.

import { boolean, integer, list, map, nullish, object, oneOf, optional, text, withDefault } from '../json';
import { SeasonalityModelSchema } from './seasons';

/**
 * Both parts are complete settings of the same shape, so a single field can be compared with its
 * default or put back to it.
 */
export const AIEnrichConfigResponseSchema = object(() => ({
  current: AIEnrichConfigSchemaSchema,
  defaults: AIEnrichConfigSchemaSchema,
}));

/**
 * No field has a fallback and none may be empty, so settings must be sent whole.
 */
export const AIEnrichConfigSchemaSchema = object(() => ({
  metadataPrompt: text({ min: 1, max: 8000 }),
  model: text({ min: 1, max: 100 }),
  nichePrompt: text({ min: 1, max: 8000 }),
}));

/**
 * Each filter may be left out, so an empty object passes and narrows nothing down by itself.
 */
export const BackfillScopeFilterSchema = object(() => ({
  categoryIds: optional(list(text(), { max: 50 })),
  niches: optional(list(text(), { max: 20 })),
  search: nullish(text({ max: 200 })),
}));

/**
 * The same six words are listed for backfillFields in BulkEnrichOptionsInputSchema. Change both
 * lists together, or a gap reported here could not be asked for there.
 */
export const BackfillScopeItemSchema = object(() => ({
  assetId: text(),
  missing: optional(
    list(oneOf('description', 'landscape', 'portrait', 'categories', 'niches', 'seasonality')),
  ),
  name: text(),
}));

export const BackfillScopeResponseSchema = object(() => ({
  /** by the name of the missing field */
  counts: optional(map(integer())),
  incompleteTotal: withDefault(integer(), 0),
  items: optional(list(BackfillScopeItemSchema)),
  total: withDefault(integer(), 0),
}));

/**
 * The mode belongs to the request and not to the item, so this check cannot tell which of the two
 * fields is needed. An item that lacks both still passes.
 */
export const BulkEnrichItemInputSchema = object(() => ({
  /** the item to complete in "backfill" mode */
  assetId: nullish(text({ max: 64 })),
  /** the new art in the other modes */
  imageUrl: withDefault(text({ max: 1000 }), ''),
  orientation: nullish(text({ max: 16 })),
}));

export const BulkEnrichItemResponseSchema = object(() => ({
  assetId: nullish(text()),
  attemptCount: withDefault(integer(), 0),
  error: nullish(text()),
  idx: integer(),
  imageUrl: text(),
  status: text(),
}));

/**
 * The job's own fields come from BulkEnrichJobResponseSchema, so the short and the detailed reply
 * stay alike when one is added.
 */
export const BulkEnrichJobDetailResponseSchema = object(() => ({
  ...BulkEnrichJobResponseSchema.fields(),
  items: optional(list(BulkEnrichItemResponseSchema)),
}));

/**
 * Progress is a whole number, so 1 of 3 items has to arrive rounded, for example as 33.
 */
export const BulkEnrichJobResponseSchema = object(() => ({
  /** given up */
  dlqItems: withDefault(integer(), 0),
  doneItems: integer(),
  failedItems: integer(),
  jobId: text(),
  lastError: nullish(text()),
  mode: text(),
  progressPercent: integer(),
  status: text(),
  totalItems: integer(),
}));

/**
 * The limit of 6 equals the number of words allowed, leaving room to name each once. Without
 * active, the option counts as true.
 */
export const BulkEnrichOptionsInputSchema = object(() => ({
  active: withDefault(boolean(), true),
  backfillFields: optional(
    list(oneOf('description', 'landscape', 'portrait', 'categories', 'niches', 'seasonality'), { max: 6 }),
  ),
  categoryId: nullish(text({ max: 64 })),
  generateMissingOrientation: withDefault(boolean(), false),
  niches: optional(list(text(), { max: 20 })),
  seasonalCategoryIds: optional(list(text(), { max: 30 })),
  seasonality: nullish(SeasonalityModelSchema),
  templateId: nullish(text({ max: 64 })),
  visualIdentityKeys: nullish(list(text(), { max: 12 })),
}));

/**
 * One request takes up to 500 items, so 1200 need three: 500, 500 and 200. Both items and scope
 * may be left out, and the check itself does not choose between them. A missing kind becomes
 * "background", but mode must always be given.
 */
export const CreateBulkEnrichRequestSchema = object(() => ({
  items: optional(list(BulkEnrichItemInputSchema, { max: 500 })),
  kind: withDefault(oneOf('background', 'template'), 'background'),
  mode: oneOf('manual', 'auto', 'backfill'),
  options: optional(BulkEnrichOptionsInputSchema),
  /** in place of items, everything that lacks something */
  scope: nullish(BackfillScopeFilterSchema),
}));

/** One pass that fills in missing tax data and places. */
export const FiscalBackfillResponseSchema = object(() => ({
  candidates: withDefault(integer(), 0),
  /** stopped early, with more left to do */
  capped: withDefault(boolean(), false),
  enriched: withDefault(integer(), 0),
  failed: withDefault(integer(), 0),
  scanned: withDefault(integer(), 0),
}));
