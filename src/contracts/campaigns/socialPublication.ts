// Publishing to Instagram and Facebook.

import { anything, boolean, integer, list, map, nullish, object, optional, text, withDefault } from '../json';

/**
 * Describes publishing to Instagram and Facebook, and the connection to an account there. A
 * campaign request takes arts and target accounts and is answered with job ids and with what was
 * refused or held back. A single publication takes one media spec and one target and is answered
 * with a postId. Connecting starts from an authorize URL, hands over the code that comes back, and
 * ends in a connection with its list of targets.
 */
export const CampaignSocialArtModelSchema = object(() => ({
  artId: text(),
  assetId: withDefault(text(), ''),
  height: withDefault(integer(), 0),
  imageUrl: withDefault(text(), ''),
  isCombo: withDefault(boolean(), false),
  name: withDefault(text(), ''),
  niche: withDefault(text(), ''),
  /** "feed" or "story" */
  placement: withDefault(text(), 'feed'),
  priceBeforeDecimals: withDefault(text(), ''),
  priceBeforeInt: withDefault(text(), ''),
  priceDecimals: withDefault(text(), ''),
  priceInt: withDefault(text(), ''),
  sectionId: withDefault(text(), ''),
  templateId: withDefault(text(), ''),
  unit: withDefault(text(), ''),
  width: withDefault(integer(), 0),
}));

/**
 * Since confirmRepublish defaults to false, a first request can be answered with
 * needsRepublishConfirmation, and the caller sends it again with the flag set once the user
 * agrees. A default of true would skip that question. Callers outside the default timezone have to
 * send their own, or the dates and times are taken for another zone.
 */
export const CampaignSocialPublishRequestSchema = object(() => ({
  arts: optional(list(CampaignSocialArtModelSchema)),
  campaignId: text(),
  campaignName: withDefault(text(), ''),
  captionByArt: optional(map(text())),
  carousel: withDefault(boolean(), true),
  confirmRepublish: withDefault(boolean(), false),
  daysOfWeek: optional(list(integer())),
  endDate: withDefault(text(), ''),
  peakTimes: withDefault(text(), ''),
  startDate: withDefault(text(), ''),
  targets: optional(list(CampaignSocialTargetModelSchema)),
  timezone: withDefault(text(), 'America/Sao_Paulo'),
}));

/**
 * Success can be partial: jobIds may be filled together with rejectedMedia, unscheduled or
 * cancelled, so job ids alone do not mean that all the art went out.
 */
export const CampaignSocialPublishResponseSchema = object(() => ({
  campaignId: text(),
  cancelled: optional(list(text())),
  jobIds: optional(list(text())),
  /** art that was published before */
  needsRepublishConfirmation: optional(list(text())),
  posts: withDefault(integer(), 0),
  rejectedMedia: optional(map(text())),
  unscheduled: optional(list(text())),
}));

export const CampaignSocialTargetModelSchema = object(() => ({
  accountId: text(),
  platform: text(),
}));

/**
 * A child has no children, so carousels cannot nest. Its url is required, unlike that of the media
 * spec, which may keep its pictures in children.
 */
export const CarouselChildModelSchema = object(() => ({
  height: withDefault(integer(), 0),
  kind: text(),
  url: text(),
  width: withDefault(integer(), 0),
}));

/**
 * Only kind is required, because the fields in use depend on it: a carousel fills children, a
 * single image fills url. The schema does not enforce that link, so the caller has to supply what
 * its kind needs. The offset is in milliseconds, so 1500 is the frame one and a half seconds in.
 */
export const MediaSpecModelSchema = object(() => ({
  altText: withDefault(text(), ''),
  caption: withDefault(text(), ''),
  children: optional(list(CarouselChildModelSchema)),
  height: withDefault(integer(), 0),
  /** "image", "video", "reels", "carousel" or "stories" */
  kind: text(),
  shareToFeed: withDefault(boolean(), true),
  /** the frame that stands for the video */
  thumbOffsetMs: withDefault(integer(), 0),
  thumbnailUrl: withDefault(text(), ''),
  url: withDefault(text(), ''),
  width: withDefault(integer(), 0),
}));

/**
 * Both texts are required even when configured is false, so check that flag before sending anyone
 * to authorizeUrl. Keep state until the sign-in returns, as the connect request has a field for it
 * beside the code.
 */
export const MetaAuthUrlResponseSchema = object(() => ({
  authorizeUrl: text(),
  configured: boolean(),
  /** comes back with the answer and proves that it is ours */
  state: text(),
}));

export const MetaConnectRequestSchema = object(() => ({
  code: text({ min: 1 }),
  state: nullish(text()),
}));

/**
 * Being connected and publishing live are separate: publishLive defaults to false, so an answer
 * without it is not read as live.
 */
export const MetaConnectionResponseSchema = object(() => ({
  connected: boolean(),
  metaUserId: nullish(text()),
  metaUserName: nullish(text()),
  publishLive: withDefault(boolean(), false),
  scopes: optional(list(text())),
  targets: optional(list(MetaTargetResponseSchema)),
  userTokenExpiresAt: nullish(text()),
}));

/**
 * The defaults of the nested media spec apply here too: an image sent with just kind and url
 * arrives with shareToFeed true. platform and targetId must match, since the id of a page is not
 * that of an Instagram user.
 */
export const MetaPublishRequestSchema = object(() => ({
  assetId: withDefault(text(), ''),
  media: MediaSpecModelSchema,
  niche: withDefault(text(), ''),
  platform: text(),
  productName: withDefault(text(), ''),
  /** an Instagram user or a Facebook page */
  targetId: text(),
  templateId: withDefault(text(), ''),
}));

export const MetaPublishResponseSchema = object(() => ({
  extra: optional(map(anything())),
  platform: text(),
  postId: text(),
}));

/**
 * Each target is a page, so pageId and pageName are required while the Instagram side may be
 * missing. igHealth then reads as unknown, which is not a report of a failure.
 */
export const MetaTargetResponseSchema = object(() => ({
  hasInstagram: withDefault(boolean(), false),
  igHealth: withDefault(text(), 'unknown'),
  igLastError: withDefault(text(), ''),
  igPicture: withDefault(text(), ''),
  igUserId: nullish(text()),
  igUsername: nullish(text()),
  pageId: text(),
  pageName: text(),
  pagePicture: withDefault(text(), ''),
}));
