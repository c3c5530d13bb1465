// Campaigns, what they cost and how they went.

import {
  boolean,
  dateTime,
  integer,
  list,
  nullish,
  number,
  object,
  optional,
  text,
  withDefault,
} from '../json';
import { ExclusionCountModelSchema } from './runs';

/**
 * Describes campaigns from their creation and media upload to the price of their generated art and
 * the figures of their runs. Creating, updating and changing the status are separate requests,
 * while CampaignResponseSchema is the one shape in which a campaign is read back, alone or in a
 * list. Lists and metrics may arrive without their optional parts.
 */
export const CampaignAiQuoteRequestSchema = object(() => ({
  campaignId: withDefault(text({ max: 80 }), ''),
  /** paid for already */
  generatedIds: optional(list(text(), { max: 50 })),
  templateIds: optional(list(text(), { max: 50 })),
}));

/**
 * Balance, total, missing points and the affordable flag are sent side by side, and the schema
 * does not check that they agree. A missing affordable or charged reads as true, while a missing
 * amount reads as 0.
 */
export const CampaignAiQuoteResponseSchema = object(() => ({
  /** the user has enough points */
  affordable: withDefault(boolean(), true),
  artsCached: withDefault(integer(), 0),
  artsToGenerate: withDefault(integer(), 0),
  artsTotal: withDefault(integer(), 0),
  balance: withDefault(integer(), 0),
  charged: withDefault(boolean(), true),
  freeCampaign: withDefault(boolean(), false),
  freeCampaignsLimit: withDefault(integer(), 0),
  freeCampaignsRemaining: withDefault(integer(), 0),
  missingPoints: withDefault(integer(), 0),
  totalPoints: withDefault(integer(), 0),
  unitPoints: withDefault(integer(), 0),
}));

export const CampaignListResponseSchema = object(() => ({
  items: optional(list(CampaignResponseSchema)),
  total: withDefault(integer(), 0),
}));

export const CampaignMediaUploadRequestSchema = object(() => ({
  filename: text({ min: 1, max: 300 }),
}));

/**
 * uploadUrl and publicUrl are separate: the first is for sending the file, the second for showing
 * it. contentType is required, while kind falls back to "image".
 */
export const CampaignMediaUploadResponseSchema = object(() => ({
  /** must be sent with the file, as it is signed */
  cacheControl: withDefault(text(), ''),
  contentType: text(),
  kind: withDefault(text(), 'image'),
  publicUrl: text(),
  uploadUrl: text(),
}));

/**
 * Only campaignId is required, so a campaign that has not run yet reads as 0 throughout.
 * avgPublished and failureRate are numbers because an average or a rate can have a fraction.
 */
export const CampaignMetricsResponseSchema = object(() => ({
  avgPublished: withDefault(number(), 0),
  campaignId: text(),
  distinctProducts: withDefault(integer(), 0),
  exclusionsByReason: optional(list(ExclusionCountModelSchema)),
  failedRuns: withDefault(integer(), 0),
  failureRate: withDefault(number(), 0),
  needsReviewRuns: withDefault(integer(), 0),
  successfulRuns: withDefault(integer(), 0),
  topProducts: optional(list(TopProductModelSchema)),
  totalPublished: withDefault(integer(), 0),
  totalRuns: withDefault(integer(), 0),
}));

/**
 * Month and year carry no range here, unlike in the requests. The timestamps are read with
 * dateTime and may be null, so check them before formatting.
 */
export const CampaignResponseSchema = object(() => ({
  aiTemplateIds: optional(list(text())),
  bannerDesktopUrl: nullish(text()),
  bannerMobileUrl: nullish(text()),
  campaignId: text(),
  createdAt: nullish(dateTime()),
  description: nullish(text()),
  isFeatured: withDefault(boolean(), false),
  /** from 1 */
  month: integer(),
  monthName: text(),
  name: text(),
  niches: optional(list(text())),
  publishedAt: nullish(dateTime()),
  sectionsCount: withDefault(integer(), 0),
  /** "draft", "published" or "archived" */
  status: text(),
  updatedAt: nullish(dateTime()),
  year: integer(),
}));

/**
 * Months run from 1 to 12, but a JavaScript Date counts them from 0, so subtract 1 before building
 * one: 12 becomes 11. The request has no status, which is set through
 * SetCampaignStatusRequestSchema.
 */
export const CreateCampaignRequestSchema = object(() => ({
  aiTemplateIds: optional(list(text())),
  bannerDesktopUrl: nullish(text({ max: 2048 })),
  bannerMobileUrl: nullish(text({ max: 2048 })),
  description: nullish(text({ max: 500 })),
  isFeatured: withDefault(boolean(), false),
  month: integer({ min: 1, max: 12 }),
  name: text({ min: 1, max: 100 }),
  niches: optional(list(text())),
  year: integer({ min: 2020, max: 2100 }),
}));

/** Puts a template into one of the dashboard's shortcuts; null takes it out. */
export const SetBubbleSlotRequestSchema = object(() => ({
  slot: nullish(text({ max: 40 })),
}));

export const SetCampaignStatusRequestSchema = object(() => ({
  /** "draft", "published" or "archived" */
  status: text({ min: 1 }),
}));

export const TopProductModelSchema = object(() => ({
  count: integer(),
  productKey: text(),
}));

/**
 * No field has a default, so one that was left out can be told from one that was sent. If
 * isFeatured fell back to false as it does on creation, a request that only changes the name would
 * also carry a false flag. The limits repeat those of CreateCampaignRequestSchema and have to
 * change with them, or a campaign could be created with a name that it could not be given later.
 */
export const UpdateCampaignRequestSchema = object(() => ({
  aiTemplateIds: nullish(list(text())),
  bannerDesktopUrl: nullish(text({ max: 2048 })),
  bannerMobileUrl: nullish(text({ max: 2048 })),
  description: nullish(text({ max: 500 })),
  isFeatured: nullish(boolean()),
  month: nullish(integer({ min: 1, max: 12 })),
  name: nullish(text({ min: 1, max: 100 })),
  niches: nullish(list(text())),
  year: nullish(integer({ min: 2020, max: 2100 })),
}));
