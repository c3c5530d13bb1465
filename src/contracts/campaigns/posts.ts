// What became of published posts, and the import of posts made elsewhere.

import { boolean, integer, list, nullish, number, object, oneOf, optional, text, withDefault } from '../json';

/**
 * Describes the messages about how published posts did and about bringing in media from a social
 * account. Missing counts read as 0 and missing flags take a stated default, while identifiers
 * such as commentId and postId stay required where a record makes no sense without them. The
 * import side runs from a page of items, through a request that names an externalId, to a response
 * with a mediaId.
 */
export const PostCommentModelSchema = object(() => ({
  author: withDefault(text(), ''),
  commentId: text(),
  createdAt: withDefault(text(), ''),
  likeCount: withDefault(integer(), 0),
  text: withDefault(text(), ''),
}));

/**
 * Every field has a default, postId included, so even {} passes. A successful parse therefore does
 * not prove that the post is known.
 */
export const PostHistoryItemModelSchema = object(() => ({
  assetId: withDefault(text(), ''),
  collectedAt: withDefault(text(), ''),
  engagementScore: withDefault(integer(), 0),
  niche: withDefault(text(), ''),
  platform: withDefault(text(), ''),
  postId: withDefault(text(), ''),
  productName: withDefault(text(), ''),
  reach: withDefault(integer(), 0),
  templateId: withDefault(text(), ''),
}));

/**
 * The counts default to 0, so zeros alone do not tell a refresh that was held back from one that
 * found no posts; throttled does.
 */
export const PostInsightsRefreshModelSchema = object(() => ({
  collected: withDefault(integer(), 0),
  failed: withDefault(integer(), 0),
  posts: withDefault(integer(), 0),
  skipped: withDefault(integer(), 0),
  /** too soon after the last refresh */
  throttled: withDefault(boolean(), false),
}));

/**
 * Only postId is required. A count that the answer leaves out reads as 0, so an unreported figure
 * looks the same as a post that nobody saved or shared.
 */
export const PostMetricsModelSchema = object(() => ({
  collectedAt: withDefault(text(), ''),
  comments: withDefault(integer(), 0),
  engagementScore: withDefault(integer(), 0),
  impressions: withDefault(integer(), 0),
  likes: withDefault(integer(), 0),
  mediaUrl: withDefault(text(), ''),
  permalink: withDefault(text(), ''),
  platform: withDefault(text(), ''),
  postId: text(),
  productName: withDefault(text(), ''),
  publishedAt: withDefault(text(), ''),
  reach: withDefault(integer(), 0),
  saves: withDefault(integer(), 0),
  shares: withDefault(integer(), 0),
  views: withDefault(integer(), 0),
}));

/**
 * The average is a number while the totals are integers, as an average need not be whole: 10 over
 * 3 posts is about 3.33.
 */
export const PostRankItemModelSchema = object(() => ({
  avgEngagement: withDefault(number(), 0),
  key: text(),
  posts: withDefault(integer(), 0),
  totalEngagement: withDefault(integer(), 0),
  totalReach: withDefault(integer(), 0),
}));

/**
 * An absent source becomes instagram, so an import from Facebook has to name it; other values
 * fail. The caption may be left out or null, but externalId and mediaUrl need at least one
 * character.
 */
export const SocialImportRequestSchema = object(() => ({
  caption: nullish(text({ max: 4000 })),
  externalId: text({ min: 1, max: 128 }),
  mediaUrl: text({ min: 1, max: 2048 }),
  source: withDefault(oneOf('instagram', 'facebook'), 'instagram'),
}));

export const SocialImportResponseSchema = object(() => ({
  mediaId: text(),
  status: text(),
}));

/**
 * An item without the importable flag counts as importable. The schema does not tie the flag to
 * blockedReason or importedMediaId, so check each for itself. Here source is free text, unlike in
 * the import request.
 */
export const SocialMediaItemModelSchema = object(() => ({
  blockedReason: nullish(text()),
  caption: nullish(text()),
  externalId: text(),
  importable: withDefault(boolean(), true),
  importedMediaId: nullish(text()),
  kind: text(),
  permalink: nullish(text()),
  /** expires soon */
  previewUrl: nullish(text()),
  publishedAt: nullish(text()),
  source: text(),
  thumbnailUrl: nullish(text()),
}));

/**
 * A page can be short without being the last, since posts counted in excludedOwn are not offered.
 * Go by nextCursor, not by the length of items.
 */
export const SocialMediaPageResponseSchema = object(() => ({
  /** published by the service itself, so not offered */
  excludedOwn: withDefault(integer(), 0),
  fetched: withDefault(integer(), 0),
  items: optional(list(SocialMediaItemModelSchema)),
  nextCursor: nullish(text()),
}));
