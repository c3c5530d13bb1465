// Bringing a campaign's art to the screens.

import { anything, boolean, integer, list, map, nullish, object, optional, text, withDefault } from '../json';

/**
 * Describes how art reaches the screens. A campaign request carries a list of arts, its result
 * names a run, and the job status tells how far the work has come. A separate request turns a
 * single image URL into a mediaId.
 */
export const PublishArtModelSchema = object(() => ({
  artId: text({ min: 1 }),
  imageUrl: nullish(text()),
  /** from a product, or generated */
  kind: withDefault(text(), 'product'),
  name: withDefault(text(), ''),
  order: nullish(integer()),
  renderSnapshot: nullish(map(anything())),
}));

export const PublishAssetRequestSchema = object(() => ({
  imageUrl: text({ min: 1, max: 2000 }),
  name: withDefault(text({ max: 200 }), ''),
  turnId: withDefault(text({ max: 200 }), ''),
}));

export const PublishAssetResponseSchema = object(() => ({
  mediaId: text(),
}));

export const PublishCampaignRequestSchema = object(() => ({
  arts: optional(list(PublishArtModelSchema, { max: 500 })),
}));

/**
 * The runId is required even when started is false, so the caller can follow the job that was
 * under way.
 */
export const PublishCampaignResultSchema = object(() => ({
  campaignId: text(),
  runId: text(),
  /** false when it was under way already */
  started: boolean(),
}));

/**
 * An answer with only a campaignId is valid and reads as idle, which covers a campaign without a
 * job.
 */
export const PublishJobStatusResponseSchema = object(() => ({
  campaignId: text(),
  progress: optional(map(anything())),
  runId: nullish(text()),
  state: withDefault(text(), 'idle'),
}));
