// Templates and presets of designs, and the curation of what customers made.

import {
  anything,
  boolean,
  dateTime,
  integer,
  list,
  map,
  matching,
  nullable,
  nullish,
  object,
  oneOf,
  optional,
  text,
  withDefault,
} from '../json';

/**
 * The colours are limited in length only: "#11223344" has 9 characters and just fits, and "red"
 * passes as well. The aspect ratio is a closed list, so "4:3" is refused, and leaving it out gives
 * "4:5". designPropsOverrides may be absent but not null, which differs from the update request.
 */
export const CreateEditorPresetRequestSchema = object(() => ({
  aspectRatio: withDefault(oneOf('1:1', '9:16', '4:5', '16:9'), '4:5'),
  backgroundImage: nullish(text()),
  designPropsOverrides: optional(map(anything())),
  editorProjectId: nullish(text({ max: 200 })),
  name: text({ min: 1, max: 200 }),
  niche: nullish(text({ max: 40 })),
  primaryColor: nullish(text({ max: 9 })),
  secondaryColor: nullish(text({ max: 9 })),
  templateId: text({ min: 1, max: 200 }),
  thumbnailUrl: nullish(text()),
}));

/**
 * An absent orientation or visibilityScope gets its default, but null is refused for both. niches
 * accepts null while tags does not.
 */
export const CreateEditorTemplateRequestSchema = object(() => ({
  categoryId: nullish(text()),
  description: nullish(text({ max: 2000 })),
  editorProjectId: text({ min: 1, max: 200 }),
  name: text({ min: 1, max: 200 }),
  niche: nullish(text({ max: 40 })),
  niches: nullish(list(text())),
  orientation: withDefault(oneOf('landscape', 'portrait'), 'landscape'),
  tags: optional(list(text())),
  thumbnailUrl: nullish(text()),
  visibilityScope: withDefault(oneOf('platform', 'tenant', 'shared'), 'platform'),
}));

/**
 * The pattern covers the whole text, so "approved" and "Approve" are both refused. A title may be
 * absent or null, but an empty one is refused.
 */
export const CurationActionRequestSchema = object(() => ({
  action: matching(/^(approve|reject)$/),
  description: nullish(text({ max: 500 })),
  niches: optional(list(text())),
  /** an edited layout; absent takes the customer's */
  schemaData: nullish(map(anything())),
  title: nullish(text({ min: 1, max: 120 })),
}));

/**
 * The total is a number of its own and is not checked against the length of presets.
 */
export const CurationListResponseSchema = object(() => ({
  presets: list(CurationPresetResponseSchema),
  total: integer(),
}));

/**
 * The spread takes over the fields of the layout preset, so a field added there appears here too.
 * It runs inside the function because LayoutPresetResponseSchema is declared below. The author's
 * fields come after the spread and would win over fields of the same name.
 */
export const CurationPresetResponseSchema = object(() => ({
  ...LayoutPresetResponseSchema.fields(),
  authorEmail: withDefault(text(), ''),
  authorName: withDefault(text(), ''),
}));

/**
 * An empty object parses to a total of 0 with items still absent, so readers need a fallback for
 * the list.
 */
export const EditorPresetListResponseSchema = object(() => ({
  items: optional(list(EditorPresetResponseSchema)),
  total: withDefault(integer(), 0),
}));

/**
 * The aspect ratio and status are plain text here, though the requests restrict them to fixed
 * values. A value outside those lists therefore still parses. The times may be missing, but one
 * that is sent needs a zone.
 */
export const EditorPresetResponseSchema = object(() => ({
  aspectRatio: withDefault(text(), '4:5'),
  backgroundImage: nullish(text()),
  createdAt: nullish(dateTime()),
  createdBy: nullish(text()),
  /** replace those of the template */
  designPropsOverrides: optional(map(anything())),
  /** null uses the template's */
  editorProjectId: nullish(text()),
  name: text(),
  niche: nullish(text()),
  presetId: text(),
  primaryColor: nullish(text()),
  secondaryColor: nullish(text()),
  status: withDefault(text(), 'active'),
  templateId: text(),
  thumbnailUrl: nullish(text()),
  updatedAt: nullish(dateTime()),
}));

/**
 * As with the presets, items can be absent while total is always a number.
 */
export const EditorTemplateListResponseSchema = object(() => ({
  items: optional(list(EditorTemplateResponseSchema)),
  total: withDefault(integer(), 0),
}));

/**
 * Orientation, status and scope are free text with a default, looser than in the requests. niches
 * and tags may be absent, but null is refused for both.
 */
export const EditorTemplateResponseSchema = object(() => ({
  bubbleSlot: nullish(text()),
  categoryId: nullish(text()),
  createdAt: nullish(dateTime()),
  createdBy: nullish(text()),
  description: nullish(text()),
  editorProjectId: text(),
  name: text(),
  niche: nullish(text()),
  niches: optional(list(text())),
  orientation: withDefault(text(), 'landscape'),
  status: withDefault(text(), 'active'),
  tags: optional(list(text())),
  templateId: text(),
  thumbnailUrl: nullish(text()),
  updatedAt: nullish(dateTime()),
  /** "platform", "tenant" or "shared" */
  visibilityScope: withDefault(text(), 'platform'),
}));

/**
 * createdBy and thumbnail must be present even when they hold null, whereas curationStatus may be
 * left out altogether. Both times are required and need a zone.
 */
export const LayoutPresetResponseSchema = object(() => ({
  createdAt: dateTime(),
  createdBy: nullable(text()),
  curationStatus: nullish(text()),
  description: text(),
  id: text(),
  isActive: withDefault(boolean(), true),
  /** none means every niche */
  niches: optional(list(text())),
  schemaData: map(anything()),
  thumbnail: nullable(text()),
  title: text(),
  updatedAt: dateTime(),
  /** "private" or "public" */
  visibility: text(),
}));

/**
 * No field has a default, and that matters for a partial update: {name: "x"} parses to just that.
 * With the default of the create request, the result would also carry an aspectRatio of "4:5" that
 * the caller never sent. Absent and null remain distinct after parsing. A templateId is not a
 * field here and would be dropped without an error.
 */
export const UpdateEditorPresetRequestSchema = object(() => ({
  aspectRatio: nullish(oneOf('1:1', '9:16', '4:5', '16:9')),
  backgroundImage: nullish(text()),
  designPropsOverrides: nullish(map(anything())),
  editorProjectId: nullish(text({ max: 200 })),
  name: nullish(text({ min: 1, max: 200 })),
  niche: nullish(text({ max: 40 })),
  primaryColor: nullish(text({ max: 9 })),
  secondaryColor: nullish(text({ max: 9 })),
  status: nullish(oneOf('active', 'archived')),
  thumbnailUrl: nullish(text()),
}));

/**
 * As in the preset update, nothing is filled in for fields left out. An editorProjectId that is
 * sent gets dropped silently, so the caller sees no error for it. A status can be given here but
 * not on creation.
 */
export const UpdateEditorTemplateRequestSchema = object(() => ({
  categoryId: nullish(text()),
  description: nullish(text({ max: 2000 })),
  name: nullish(text({ min: 1, max: 200 })),
  niche: nullish(text({ max: 40 })),
  niches: nullish(list(text())),
  orientation: nullish(oneOf('landscape', 'portrait')),
  status: nullish(oneOf('active', 'archived')),
  tags: nullish(list(text())),
  thumbnailUrl: nullish(text()),
  visibilityScope: nullish(oneOf('platform', 'tenant', 'shared')),
}));
