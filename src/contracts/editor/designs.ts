// Designs that customers made, and what the editor generated for them.

import {
  anything,
  boolean,
  dateTime,
  integer,
  list,
  map,
  nullish,
  object,
  optional,
  text,
  withDefault,
} from '../json';
import { RecommendedAssetModelSchema } from '../recommendations/recommended';

/**
 * Describes customers' designs, from creation and thumbnail upload to publication, together with
 * the images that were generated for them. A design names a template and carries overrides for its
 * properties, so it holds changes and not a full layout. Lists leave the overrides out, and the
 * answer for a single design adds them to the fields of the list item.
 */
export const CreateUserDesignRequestSchema = object(() => ({
  designPropsOverrides: optional(map(anything())),
  name: nullish(text({ max: 200 })),
  publishable: withDefault(boolean(), true),
  templateId: text({ min: 1 }),
}));

export const DesignThumbnailUploadRequestSchema = object(() => ({
  filename: text({ min: 1, max: 300 }),
}));

/**
 * The file goes to uploadUrl and is read from publicUrl afterwards, which is the address that fits
 * thumbnailUrl in an update. Upload first and update second, or the design points to a picture
 * that is not there yet.
 */
export const DesignThumbnailUploadResponseSchema = object(() => ({
  cacheControl: withDefault(text(), ''),
  contentType: text(),
  publicUrl: text(),
  uploadUrl: text(),
}));

export const EditorGenerationListResponseSchema = object(() => ({
  items: optional(list(EditorGenerationResponseSchema)),
  total: withDefault(integer(), 0),
}));

/**
 * A missing status reads as pending, so the image is not taken for finished. imageUrl is required
 * whatever the status, so its presence does not show that the image is ready.
 */
export const EditorGenerationResponseSchema = object(() => ({
  authorEmail: withDefault(text(), ''),
  authorName: withDefault(text(), ''),
  createdAt: nullish(dateTime()),
  generationId: text(),
  imageUrl: text(),
  niche: nullish(text()),
  orientation: withDefault(text(), 'landscape'),
  pointsSpent: withDefault(integer(), 0),
  projectId: text(),
  prompt: withDefault(text(), ''),
  status: withDefault(text(), 'pending'),
  templateId: nullish(text()),
  userId: text(),
}));

/** Old drafts were removed. */
export const EncarteCleanupNoticeResponseSchema = object(() => ({
  lastRemovedAt: nullish(dateTime()),
  reason: withDefault(text(), ''),
  removedCount: withDefault(integer(), 0),
}));

/**
 * The texts are required but suggested may be null, so a view must be able to show the suggestion
 * without an asset.
 */
export const EncarteSuggestionResponseSchema = object(() => ({
  cta: text(),
  isSeasonal: withDefault(boolean(), false),
  referenceDate: text(),
  seasonalKey: nullish(text()),
  seasonalLabel: nullish(text()),
  source: text(),
  subtitle: text(),
  suggested: nullish(RecommendedAssetModelSchema),
  title: text(),
}));

/**
 * The count has no default and must be sent. 0 is valid and says that no screen shows the design;
 * negative counts fail.
 */
export const MarkDesignPublishedRequestSchema = object(() => ({
  /** screens that now show the design */
  tvCount: integer({ min: 0 }),
}));

/** Offers a generated background to every customer. */
export const ReleaseGenerationRequestSchema = object(() => ({
  name: text({ min: 1, max: 200 }),
  niche: nullish(text({ max: 40 })),
  niches: nullish(list(text())),
  templateId: text({ min: 1, max: 200 }),
  templateIds: nullish(list(text())),
}));

/**
 * There is no templateId, so this request cannot move a design to another template. publishable
 * defaults to true at creation but not here: with that default, renaming a design would also send
 * true and could release one that was held back.
 */
export const UpdateUserDesignRequestSchema = object(() => ({
  designPropsOverrides: nullish(map(anything())),
  name: nullish(text({ max: 200 })),
  publishable: nullish(boolean()),
  thumbnailUrl: nullish(text()),
}));

/** A design without its overrides, to keep lists light. */
export const UserDesignListItemSchema = object(() => ({
  createdAt: nullish(dateTime()),
  designId: text(),
  editorProjectId: text(),
  lastMetaPublishedAt: nullish(dateTime()),
  lastPublishedAt: nullish(dateTime()),
  name: text(),
  networkId: nullish(text()),
  orientation: withDefault(text(), 'landscape'),
  publishable: withDefault(boolean(), true),
  publishedTvCount: withDefault(integer(), 0),
  templateId: text(),
  thumbnailUrl: nullish(text()),
  updatedAt: nullish(dateTime()),
  userId: text(),
}));

/**
 * An absent total reads as 0 even when items are present, so do not take it as proof of an empty
 * list.
 */
export const UserDesignListResponseSchema = object(() => ({
  aggregatedByNetwork: withDefault(boolean(), false),
  items: optional(list(UserDesignListItemSchema)),
  nextCursor: nullish(text()),
  total: withDefault(integer(), 0),
}));

/**
 * The spread takes over the field definitions of the list item, so a field added there appears
 * here too and must be present in both answers if it is required. fields() is called inside the
 * function, and so at first use like the rest.
 */
export const UserDesignResponseSchema = object(() => ({
  ...UserDesignListItemSchema.fields(),
  designPropsOverrides: optional(map(anything())),
}));
