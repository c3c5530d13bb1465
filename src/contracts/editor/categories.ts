// Categories of the design editor's catalogue.

import {
  boolean,
  dateTime,
  integer,
  list,
  nullish,
  object,
  oneOf,
  optional,
  text,
  withDefault,
} from '../json';
import { SeasonalityModelSchema } from '../recommendations/seasons';

/**
 * Describes the catalogue's categories as they are created, listed, ordered and changed. The kind
 * is chosen at creation and has no place in an update. The order is kept apart from the
 * categories, as a list of ids for a kind and perhaps a niche.
 */
export const CreateEditorCategoryRequestSchema = object(() => ({
  description: nullish(text({ max: 1000 })),
  icon: nullish(text({ max: 80 })),
  kind: oneOf('product', 'background', 'seasonal'),
  name: text({ min: 1, max: 120 }),
  niches: optional(list(text())),
  parentId: nullish(text()),
  parentIds: optional(list(text())),
  seasonality: nullish(SeasonalityModelSchema),
}));

export const EditorCategoryListResponseSchema = object(() => ({
  items: optional(list(EditorCategoryResponseSchema)),
  /** null on the last page */
  nextCursor: nullish(text()),
  total: withDefault(integer(), 0),
}));

export const EditorCategoryOrderResponseSchema = object(() => ({
  kind: text(),
  niche: nullish(text()),
  orderedIds: optional(list(text())),
}));

/**
 * A category has both a single parentId and a list of parentIds. The schema does not keep them in
 * step, so code that reads one cannot assume that the other agrees.
 */
export const EditorCategoryResponseSchema = object(() => ({
  categoryId: text(),
  climateAffinity: nullish(text()),
  createdAt: nullish(dateTime()),
  createdBy: nullish(text()),
  description: nullish(text()),
  favoriteWeekdays: optional(list(integer())),
  harvestSeasonal: withDefault(boolean(), false),
  icon: nullish(text()),
  kind: text(),
  name: text(),
  niches: optional(list(text())),
  parentId: nullish(text()),
  parentIds: optional(list(text())),
  seasonality: nullish(SeasonalityModelSchema),
  /** "active" or "archived" */
  status: withDefault(text(), 'active'),
  updatedAt: nullish(dateTime()),
}));

/**
 * The position in the list is the order. The body has no kind or niche, although the stored order
 * has both, so they have to be given outside it.
 */
export const SetEditorCategoryOrderRequestSchema = object(() => ({
  orderedIds: optional(list(text())),
}));

/**
 * harvestSeasonal is nullish here though the response defaults it to false; with that default, a
 * mere renaming would also send false and could clear the mark. It can be set here but not at
 * creation, as can climateAffinity and favoriteWeekdays.
 */
export const UpdateEditorCategoryRequestSchema = object(() => ({
  climateAffinity: nullish(text()),
  description: nullish(text({ max: 1000 })),
  favoriteWeekdays: nullish(list(integer())),
  harvestSeasonal: nullish(boolean()),
  icon: nullish(text({ max: 80 })),
  name: nullish(text({ min: 1, max: 120 })),
  niches: nullish(list(text())),
  parentId: nullish(text()),
  parentIds: nullish(list(text())),
  seasonality: nullish(SeasonalityModelSchema),
  status: nullish(oneOf('active', 'archived')),
}));
