// Generated, found and uploaded images.

import {
  base64,
  boolean,
  integer,
  list,
  matching,
  nullish,
  object,
  optional,
  text,
  withDefault,
} from '../json';

/** An image that any customer may use again. */
export const AIImageResultModelSchema = object(() => ({
  description: nullish(text()),
  hasTransparency: withDefault(boolean(), false),
  id: text(),
  isAi: withDefault(boolean(), true),
  /** "ai", or "bg_removed" when its background was removed */
  origin: withDefault(text(), 'ai'),
  thumbnail: nullish(text()),
  url: text(),
}));

/**
 * A search without hits may come as an empty list or without results at all; treat both alike.
 */
export const AIImageSearchResponseSchema = object(() => ({
  results: optional(list(AIImageResultModelSchema)),
}));

/**
 * An absent title or description becomes an empty text, so after parsing it looks the same as one
 * that was sent empty.
 */
export const AIImageUpdateSchema = object(() => ({
  description: withDefault(text(), ''),
  title: withDefault(text(), ''),
}));

/**
 * Only imageId and imageUrl are sure to be there. The other texts fall back to empty ones, except
 * createdAt, which may be null.
 */
export const AdminAIImageSchema = object(() => ({
  createdAt: nullish(text()),
  createdBy: withDefault(text(), ''),
  description: withDefault(text(), ''),
  imageId: text(),
  imageUrl: text(),
  niche: withDefault(text(), ''),
  /** "ai", or "bg_removed" when its background was removed */
  origin: withDefault(text(), 'ai'),
  query: withDefault(text(), ''),
  title: withDefault(text(), ''),
}));

/**
 * Here items falls back to an empty list, so it can be looped over without the check that
 * AIImageSearchResponseSchema needs. The total is a separate number and may differ from the length
 * of items.
 */
export const AdminAIImageListSchema = object(() => ({
  items: withDefault(list(AdminAIImageSchema), []),
  total: withDefault(integer(), 0),
}));

export const AdminDescribeImageRequestSchema = object(() => ({
  imageUrl: text({ min: 1, max: 2000 }),
  niche: nullish(text({ max: 40 })),
}));

export const AdminDescribeImageResponseSchema = object(() => ({
  description: withDefault(text(), ''),
  name: withDefault(text(), ''),
}));

/**
 * The orientation has no default, unlike in the customers' requests, so leaving it out is an
 * error. "feed" is refused here; it is only valid as the target when an existing image is
 * converted.
 */
export const AdminGenerateBackgroundRequestSchema = object(() => ({
  maskUrl: nullish(text({ max: 2000 })),
  niche: nullish(text({ max: 40 })),
  orientation: matching(/^(landscape|portrait)$/),
  primaryColor: nullish(text({ max: 32 })),
  prompt: text({ min: 1, max: 2000 }),
  secondaryColor: nullish(text({ max: 32 })),
}));

export const AdminGenerateBackgroundResponseSchema = object(() => ({
  imageUrl: text(),
  turnId: withDefault(text(), ''),
}));

/**
 * Starts from an existing image instead of a prompt, so sourceImageUrl must not be empty.
 */
export const AdminGenerateOrientationRequestSchema = object(() => ({
  maskUrl: nullish(text({ max: 2000 })),
  niche: nullish(text({ max: 40 })),
  sourceImageUrl: text({ min: 1, max: 2000 }),
  /** "feed" is the 4:5 format of social networks */
  targetOrientation: matching(/^(landscape|portrait|feed)$/),
}));

export const AdminGenerateOrientationResponseSchema = object(() => ({
  imageUrl: text(),
  turnId: withDefault(text(), ''),
}));

/**
 * Only url is required. A sizeBytes of 0 can also mean that no size was sent, so do not take it as
 * proof of an empty file.
 */
export const AttachmentUploadResponseSchema = object(() => ({
  mime: withDefault(text(), ''),
  sizeBytes: withDefault(integer(), 0),
  url: text(),
}));

/**
 * In base64 every 3 bytes take 4 characters, so a file of 3000 bytes needs 4000. No limit on the
 * size is set here.
 */
export const BodyUploadAttachmentApiAiUploadAttachmentPostSchema = object(() => ({
  file: base64(),
}));

/**
 * This address may have 2048 characters, whereas the other image requests with a limit stop at
 * 2000.
 */
export const ExtractLogoColorsRequestSchema = object(() => ({
  logoUrl: text({ min: 1, max: 2048 }),
}));

/**
 * The two colours are independent of each other and of detected, so one may be missing even when
 * detected is true.
 */
export const ExtractLogoColorsResponseSchema = object(() => ({
  companyPrimaryColor: nullish(text()),
  companySecondaryColor: nullish(text()),
  /** false for a logo without colours */
  detected: withDefault(boolean(), false),
}));

/**
 * ImageSearchResultModelSchema is declared further down. That works because the fields stand in a
 * function that is run later; a plain object would read the constant too early and throw while the
 * module loads. Pages count from 1 by default, and an answer without hasMore reads as the last
 * page.
 */
export const ImageSearchResponseSchema = object(() => ({
  hasMore: withDefault(boolean(), false),
  page: withDefault(integer(), 1),
  results: optional(list(ImageSearchResultModelSchema)),
}));

/**
 * Here isAi falls back to false, but in AIImageResultModelSchema to true, so the two shapes are
 * not interchangeable. As id may be missing, url is the only field that can always serve as a key.
 */
export const ImageSearchResultModelSchema = object(() => ({
  description: nullish(text()),
  /** the digest of its address when it comes from the internet */
  id: nullish(text()),
  isAi: withDefault(boolean(), false),
  site: nullish(text()),
  sourcePage: nullish(text()),
  thumbnail: nullish(text()),
  url: text(),
}));

/** Takes a copy of an image from the internet. */
export const MaterializeImageRequestSchema = object(() => ({
  sourceUrl: text(),
}));

export const MaterializeImageResponseSchema = object(() => ({
  hasTransparency: withDefault(boolean(), false),
  imageUrl: text(),
}));

export const UserDescribeImageRequestSchema = object(() => ({
  imageUrl: text({ min: 1, max: 2000 }),
}));

/**
 * Has the fields of the administrators' answer and adds the points that were spent.
 */
export const UserDescribeImageResponseSchema = object(() => ({
  description: withDefault(text(), ''),
  name: withDefault(text(), ''),
  pointsSpent: withDefault(integer(), 0),
}));

/**
 * Differs from the administrators' request in that it has an assetId and no niche. The accepted
 * formats are the same, so change both patterns together.
 */
export const UserGenerateOrientationRequestSchema = object(() => ({
  assetId: nullish(text({ max: 64 })),
  maskUrl: nullish(text({ max: 2000 })),
  sourceImageUrl: text({ min: 1, max: 2000 }),
  /** "feed" is the 4:5 format of social networks */
  targetOrientation: matching(/^(landscape|portrait|feed)$/),
}));

export const UserGenerateOrientationResponseSchema = object(() => ({
  /** set when everybody gets the new format too */
  contributedAssetId: nullish(text()),
  imageUrl: text(),
  pointsSpent: withDefault(integer(), 0),
  turnId: withDefault(text(), ''),
}));
