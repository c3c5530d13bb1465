// Templates from which customers generate their art.

import {
  anything,
  boolean,
  integer,
  list,
  map,
  matching,
  nullish,
  object,
  optional,
  text,
  withDefault,
} from '../json';
import { GeoTargetingModelSchema } from '../recommendations/places';
import { SeasonalityModelSchema } from '../recommendations/seasons';

/** Up to four templates that are generated together. */
export const AIComboModelSchema = object(() => ({
  active: withDefault(boolean(), true),
  categoryIds: optional(list(text())),
  comboId: text(),
  description: withDefault(text(), ''),
  name: text(),
  niches: optional(list(text())),
  orientation: withDefault(text(), 'landscape'),
  seasonality: optional(SeasonalityModelSchema),
  sortOrder: withDefault(integer(), 0),
  /** in the order of the grid */
  templateIds: optional(list(text())),
  thumbnailUrl: nullish(text()),
}));

export const AICombosResponseSchema = object(() => ({
  combos: optional(list(AIComboModelSchema)),
}));

/**
 * The key is what fieldValues of a generation request refers to, so renaming it detaches values
 * that were sent under the old one. As order falls back to 0, several fields may share a position
 * and sorting needs a second criterion or a stable sort.
 */
export const AITemplateFieldModelSchema = object(() => ({
  key: text(),
  /** "text", "color", "image" or "product" */
  kind: withDefault(text(), 'text'),
  label: withDefault(text(), ''),
  /** how the value is put into the prompt */
  lineTemplate: withDefault(text(), ''),
  negative: withDefault(text(), ''),
  order: withDefault(integer(), 0),
  /** what a chosen product is expanded to */
  parts: optional(list(text())),
  required: withDefault(boolean(), false),
  suggestable: withDefault(boolean(), true),
}));

/**
 * Sends only the name. The file itself goes to the uploadUrl of the answer.
 */
export const AITemplateImageUploadRequestSchema = object(() => ({
  filename: text({ min: 1, max: 300 }),
}));

/**
 * There are two addresses with different uses: the file is sent to uploadUrl, and publicUrl is the
 * one to keep, for instance as the baseImageUrl of a template. An empty cacheControl means that
 * the answer named none.
 */
export const AITemplateImageUploadResponseSchema = object(() => ({
  /** must be sent with the file, as it is signed */
  cacheControl: withDefault(text(), ''),
  contentType: text(),
  publicUrl: text(),
  uploadUrl: text(),
}));

/**
 * Width and height may each be missing, so check both before working out a ratio. The orientation
 * is any text here, although UpsertAITemplateRequestSchema accepts only two words. The lists are
 * optional, so an absent catalog has to be handled like one without fields.
 */
export const AITemplateModelSchema = object(() => ({
  active: withDefault(boolean(), true),
  baseImageHeight: nullish(integer()),
  baseImageUrl: withDefault(text(), ''),
  baseImageWidth: nullish(integer()),
  catalog: optional(list(AITemplateFieldModelSchema)),
  categoryIds: optional(list(text())),
  description: withDefault(text(), ''),
  geoTargeting: optional(GeoTargetingModelSchema),
  name: text(),
  niche: withDefault(text(), ''),
  niches: optional(list(text())),
  orientation: withDefault(text(), 'landscape'),
  seasonality: optional(SeasonalityModelSchema),
  sortOrder: withDefault(integer(), 0),
  suggestionsEnabled: withDefault(boolean(), true),
  templateId: text(),
  thumbnailUrl: nullish(text()),
}));

export const AITemplatesResponseSchema = object(() => ({
  templates: optional(list(AITemplateModelSchema)),
}));

/**
 * Serves for creating and for changing, with comboId making the difference. One to four templates
 * are required, so neither an empty list nor a fifth entry passes. The lists of categories and
 * niches may be null here, which AIComboModelSchema does not allow for them. If active is left out
 * it reads as true, so send false again when changing a combo that is switched off.
 */
export const UpsertAIComboRequestSchema = object(() => ({
  active: withDefault(boolean(), true),
  categoryIds: nullish(list(text())),
  /** absent creates a combo */
  comboId: nullish(text({ max: 200 })),
  description: withDefault(text({ max: 2000 }), ''),
  name: text({ min: 1, max: 200 }),
  niches: nullish(list(text())),
  orientation: withDefault(matching(/^(landscape|portrait)$/), 'landscape'),
  seasonality: nullish(SeasonalityModelSchema),
  sortOrder: withDefault(integer({ min: 0, max: 10000 }), 0),
  templateIds: list(text(), { min: 1, max: 4 }),
  thumbnailUrl: nullish(text({ max: 2000 })),
}));

/**
 * Entries of catalog are open maps here, so the rules of AITemplateFieldModelSchema are not
 * applied: an entry without a key passes this check but fails when it is read back as a field.
 * Build the entries in that shape before sending them. The defaults apply to changes too, as a
 * missing name is refused but a missing description turns into an empty text and a missing active
 * into true.
 */
export const UpsertAITemplateRequestSchema = object(() => ({
  active: withDefault(boolean(), true),
  autoCategorize: withDefault(boolean(), false),
  baseImageUrl: withDefault(text({ max: 2000 }), ''),
  catalog: optional(list(map(anything()))),
  categoryIds: nullish(list(text())),
  description: withDefault(text({ max: 2000 }), ''),
  geoTargeting: nullish(GeoTargetingModelSchema),
  name: text({ min: 1, max: 200 }),
  niche: withDefault(text({ max: 120 }), ''),
  niches: nullish(list(text())),
  orientation: withDefault(matching(/^(landscape|portrait)$/), 'landscape'),
  seasonality: nullish(SeasonalityModelSchema),
  sortOrder: withDefault(integer({ min: 0, max: 10000 }), 0),
  suggestionsEnabled: withDefault(boolean(), true),
  /** absent creates a template */
  templateId: nullish(text({ max: 200 })),
}));
