// The sections of a campaign, and the rules that fill them with products.

import { boolean, dateTime, integer, list, map, nullish, object, optional, text, withDefault } from '../json';

/**
 * Describes sections, which gather products, backgrounds, templates and combos for a campaign or,
 * without a campaignId, for the library. Requests create, change, clone and reorder them, and a
 * selection preview sends selectors and gets back product keys. Selectors describe a choice
 * instead of naming products, and an overlay records what was added, pinned or removed afterwards.
 * Field functions run at first use, so a schema may refer to one declared further down.
 */
export const CloneSectionRequestSchema = object(() => ({
  /** absent copies it to the library */
  campaignId: nullish(text()),
}));

/** Several products in one art. */
export const ComboSchemaSchema = object(() => ({
  name: text({ min: 1, max: 100 }),
  productIds: optional(list(text())),
}));

/**
 * Only name is required. The length limits on name and icon stand in the requests and not in the
 * response, so tightening one here does not make existing sections unreadable.
 */
export const CreateSectionRequestSchema = object(() => ({
  backgroundIds: optional(list(text())),
  /** null for a section of the library */
  campaignId: nullish(text()),
  combos: optional(list(ComboSchemaSchema)),
  defaultBackgroundId: nullish(text()),
  endDate: nullish(text()),
  endTime: nullish(text()),
  icon: nullish(text({ max: 64 })),
  mediaOrder: optional(list(text())),
  name: text({ min: 1, max: 100 }),
  niches: optional(list(text())),
  productIds: optional(list(text())),
  startDate: nullish(text()),
  startTime: nullish(text()),
  templateIds: optional(list(text())),
}));

/**
 * The position in orderedIds is the order; no sortOrder is sent. Since campaignId needs at least
 * one character, the request cannot address the library's sections, which have none.
 */
export const ReorderSectionsRequestSchema = object(() => ({
  campaignId: text({ min: 1 }),
  orderedIds: optional(list(text())),
}));

export const SectionListResponseSchema = object(() => ({
  items: optional(list(SectionResponseSchema)),
  total: withDefault(integer(), 0),
}));

/** What a customer changed in the choice that was made for them. */
export const SectionOverlayModelSchema = object(() => ({
  added: optional(list(text(), { max: 200 })),
  pinned: optional(list(text(), { max: 200 })),
  removed: optional(list(text(), { max: 200 })),
}));

/**
 * The counts are fields of their own and are not derived from the lists. An answer with three
 * productIds but no productsCount reads as a count of 0, so use the length of the list where the
 * list itself matters.
 */
export const SectionResponseSchema = object(() => ({
  backgroundIds: optional(list(text())),
  backgroundsCount: withDefault(integer(), 0),
  /** null for a section of the library */
  campaignId: nullish(text()),
  combos: optional(list(ComboSchemaSchema)),
  combosCount: withDefault(integer(), 0),
  createdAt: nullish(dateTime()),
  defaultBackgroundId: nullish(text()),
  endDate: nullish(text()),
  endTime: nullish(text()),
  icon: nullish(text()),
  isActive: withDefault(boolean(), true),
  mediaOrder: optional(list(text())),
  name: text(),
  niches: optional(list(text())),
  productIds: optional(list(text())),
  productsCount: withDefault(integer(), 0),
  sectionId: text(),
  sortOrder: withDefault(integer(), 0),
  startDate: nullish(text()),
  startTime: nullish(text()),
  templateIds: optional(list(text())),
  templatesCount: withDefault(integer(), 0),
  updatedAt: nullish(dateTime()),
}));

/**
 * The two item counts are checked separately and default to 1 and 8. A caller that sends only
 * minItems: 10 still gets maxItems 8, so it has to raise both. At most 10 selectors with 64 values
 * each fit in one request, 640 values in all.
 */
export const SelectionPreviewRequestSchema = object(() => ({
  anchorIds: optional(list(text(), { max: 100 })),
  maxItems: withDefault(integer({ min: 1, max: 50 }), 8),
  minItems: withDefault(integer({ min: 1, max: 50 }), 1),
  previewUserId: nullish(text({ max: 64 })),
  selectors: optional(list(SelectorModelSchema, { max: 10 })),
}));

/**
 * resolvedCount is required, so an empty selection is stated as 0 and not inferred from missing
 * productKeys. Here excluded is a map of texts, whereas a run reports its exclusions as a list of
 * productKey and reason.
 */
export const SelectionPreviewResponseSchema = object(() => ({
  excluded: optional(map(text())),
  hasScale: withDefault(boolean(), true),
  needsReview: optional(list(text())),
  productKeys: optional(list(text())),
  resolvedCount: integer(),
  reviewMessages: optional(list(text())),
  sectionId: text(),
  warnings: optional(list(text())),
}));

/** A rule that each customer's own catalogue answers differently. */
export const SelectorModelSchema = object(() => ({
  kind: text({ max: 32 }),
  maxItems: nullish(integer({ min: 1, max: 50 })),
  requireImage: withDefault(boolean(), false),
  requirePrice: withDefault(boolean(), true),
  requireScalePrice: withDefault(boolean(), false),
  rotation: withDefault(text({ max: 16 }), 'rotate'),
  values: optional(list(text(), { max: 64 })),
}));

/**
 * Nothing is required or defaulted, so a request that only renames a section does not also carry
 * an isActive or a sortOrder. An empty list is a value and differs from a left-out one, which
 * keeps emptying productIds apart from not mentioning them. Limits still hold for what is sent:
 * name cannot become empty.
 */
export const UpdateSectionRequestSchema = object(() => ({
  backgroundIds: nullish(list(text())),
  campaignId: nullish(text()),
  combos: nullish(list(ComboSchemaSchema)),
  defaultBackgroundId: nullish(text()),
  endDate: nullish(text()),
  endTime: nullish(text()),
  icon: nullish(text({ max: 64 })),
  isActive: nullish(boolean()),
  mediaOrder: nullish(list(text())),
  name: nullish(text({ min: 1, max: 100 })),
  niches: nullish(list(text())),
  productIds: nullish(list(text())),
  sortOrder: nullish(integer()),
  startDate: nullish(text()),
  startTime: nullish(text()),
  templateIds: nullish(list(text())),
}));
