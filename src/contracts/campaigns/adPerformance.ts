// Products whose ads do well are shown longer.

import { boolean, integer, list, number, object, text, withDefault } from '../json';

/**
 * Describes how the ctr of an ad goes with a tier and a multiplier, together with the settings,
 * blocks, audit events and a simulation of the result. A multiplier of 1 changes nothing and is
 * the default for items and events. Each field of an audit event has a default, so even an event
 * without details can be read.
 */
export const AdAuditEventModelSchema = object(() => ({
  adId: withDefault(text(), ''),
  adsetId: withDefault(text(), ''),
  adsetName: withDefault(text(), ''),
  assetId: withDefault(text(), ''),
  campaignId: withDefault(text(), ''),
  campaignName: withDefault(text(), ''),
  capturedAt: withDefault(text(), ''),
  creativeUrl: withDefault(text(), ''),
  ctr: withDefault(number(), 0),
  decision: withDefault(text(), ''),
  multiplier: withDefault(number(), 1),
  previousMultiplier: withDefault(number(), 1),
  productName: withDefault(text(), ''),
  scopeId: withDefault(text(), ''),
  tier: withDefault(text(), ''),
  userEmail: withDefault(text(), ''),
  userName: withDefault(text(), ''),
}));

/**
 * level and refId belong together, as level tells which kind of object the id names; both are
 * required, while label may be missing.
 */
export const AdBlockModelSchema = object(() => ({
  label: withDefault(text(), ''),
  /** "campaign", "adset" or "ad" */
  level: text(),
  refId: text(),
}));

/**
 * Only assetId is required. An item with nothing else is not blocked, has the tier "normal" and
 * keeps the multiplier 1.
 */
export const AdMappedItemModelSchema = object(() => ({
  adId: withDefault(text(), ''),
  adsetId: withDefault(text(), ''),
  adsetName: withDefault(text(), ''),
  assetId: text(),
  blocked: withDefault(boolean(), false),
  campaignId: withDefault(text(), ''),
  campaignName: withDefault(text(), ''),
  creativeUrl: withDefault(text(), ''),
  ctr: withDefault(number(), 0),
  multiplier: withDefault(number(), 1),
  productName: withDefault(text(), ''),
  tier: withDefault(text(), 'normal'),
}));

/**
 * With the default multipliers 1, 1.5 and 2, a base of 8 seconds becomes 8, 12 and 16. Percentiles
 * are fractions, so 0.75 is the 75th. adsWeight and organicWeight add up to 1 by default, 0.6 and
 * 0.4; the schema does not check the sum, so change them together. Both enabled and organicEnabled
 * are off unless they are sent.
 */
export const AdPerformanceConfigModelSchema = object(() => ({
  absHighCtr: withDefault(number(), 0),
  absLowCtr: withDefault(number(), 0),
  absMidCtr: withDefault(number(), 0),
  adsWeight: withDefault(number(), 0.6),
  enabled: withDefault(boolean(), false),
  highMultiplier: withDefault(number(), 2),
  highPercentile: withDefault(number(), 0.75),
  lowMultiplier: withDefault(number(), 1),
  lowPercentile: withDefault(number(), 0),
  midMultiplier: withDefault(number(), 1.5),
  midPercentile: withDefault(number(), 0.5),
  minSample: withDefault(integer(), 3),
  organicEnabled: withDefault(boolean(), false),
  organicWeight: withDefault(number(), 0.4),
  userConfigAllowed: withDefault(boolean(), true),
  userMaxMultiplier: withDefault(number(), 3),
}));

/**
 * A short form of AdMappedItemModelSchema with the same defaults for multiplier and tier; keep the
 * two alike, or an asset would read differently in each.
 */
export const AdPerformanceMultiplierModelSchema = object(() => ({
  assetId: text(),
  multiplier: withDefault(number(), 1),
  tier: withDefault(text(), 'normal'),
}));

/** A negative multiplier follows the general setting. */
export const AdPerformancePrefModelSchema = object(() => ({
  enabled: withDefault(boolean(), false),
  highMultiplier: withDefault(number(), -1),
  midMultiplier: withDefault(number(), -1),
}));

export const SimulatedAdModelSchema = object(() => ({
  adName: withDefault(text(), ''),
  ctr: withDefault(number(), 0),
  productName: withDefault(text(), ''),
}));

/** What the playlist would look like with these ads. */
export const SimulationRequestModelSchema = object(() => ({
  ads: withDefault(list(SimulatedAdModelSchema), []),
  baseSeconds: withDefault(number(), 8),
}));

/**
 * No field has a default, so each row has to be complete. Seconds may have fractions, but deltaPct
 * is a whole number. A base of 8 seconds at a multiplier of 1.5 gives 12 seconds, which is 4 more
 * or 50 percent.
 */
export const SimulationRowModelSchema = object(() => ({
  adName: text(),
  baseSeconds: number(),
  ctr: number(),
  deltaPct: integer(),
  deltaSeconds: number(),
  effectiveSeconds: number(),
  multiplier: number(),
  productName: text(),
  reason: text(),
  tier: text(),
  tierLabel: text(),
}));
