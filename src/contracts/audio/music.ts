// Music made to order.

import { boolean, integer, matching, nullish, object, text, withDefault } from '../json';

/**
 * Describes music made to order and what it costs. A piece is asked for with a style and a tone,
 * its lyrics are approved as text, and its generation may be given a title. MusicModelSchema shows
 * the piece with a required status, while lyrics, audio and error may each be missing. Quota and
 * margin are reported separately, with points as integers and money and rates as text.
 */
export const MusicCreateSchema = object(() => ({
  companyName: nullish(text({ max: 120 })),
  companyPhone: nullish(text({ max: 40 })),
  contentHash: nullish(text()),
  includePrices: withDefault(boolean(), true),
  mediaId: nullish(text()),
  style: withDefault(text(), 'jingle'),
  tone: withDefault(matching(/^(animado|institucional)$/), 'animado'),
  useSeasonality: withDefault(boolean(), false),
  userText: nullish(text({ max: 1000 })),
}));

export const MusicGenerateRequestSchema = object(() => ({
  title: nullish(text({ max: 120 })),
}));

/**
 * The approved text is sent in full, with at least one and at most 2000 characters, so an approval
 * without lyrics is refused.
 */
export const MusicLyricsApproveSchema = object(() => ({
  lyrics: text({ min: 1, max: 2000 }),
}));

/** What the service would earn with it, for one piece and for many. */
export const MusicMarginProjectionModelSchema = object(() => ({
  charged: boolean(),
  costPoints: integer(),
  costSource: text(),
  costUsd: text(),
  fxUsdToBrl: text(),
  generations: integer(),
  marginPercent: text(),
  markup: text(),
  musicModel: text(),
  pricePoints: integer(),
  profitPoints: integer(),
  projectedCostBrl: text(),
  projectedCostPoints: integer(),
  projectedProfitBrl: text(),
  projectedProfitPoints: integer(),
  projectedRevenueBrl: text(),
  projectedRevenuePoints: integer(),
}));

/**
 * Check radioAudioId before looking for the audio, as a piece is valid without one. A costPoints
 * of 0 may also mean that no cost was sent.
 */
export const MusicModelSchema = object(() => ({
  chars: withDefault(integer(), 0),
  costPoints: withDefault(integer(), 0),
  errorReason: nullish(text()),
  id: text(),
  lyrics: nullish(text()),
  mediaId: nullish(text()),
  radioAudioId: nullish(text()),
  status: text(),
  style: text(),
  title: nullish(text()),
}));

/**
 * Without nextMode the next piece counts as one that costs points, so a missing value does not
 * promise a free one.
 */
export const MusicQuotaStatusSchema = object(() => ({
  estimatedPoints: withDefault(integer(), 0),
  freeGenerationsMonth: withDefault(integer(), 0),
  generationsUsed: withDefault(integer(), 0),
  month: text(),
  /** "points" when the free pieces are used up */
  nextMode: withDefault(text(), 'points'),
}));

export const MusicStyleSchema = object(() => ({
  label: text(),
  slug: text(),
}));
