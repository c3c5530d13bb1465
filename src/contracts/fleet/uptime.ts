// When the screens were connected, and which of them are the same screen twice.

import { boolean, integer, list, nullish, number, object, optional, text, withDefault } from '../json';
import { ExhibitionReportRowSchema, ExhibitionReportTotalsSchema, TVExhibitionRowSchema } from './exhibition';

/** An offline screen whose media look like those of a screen that is online. */
export const DuplicateTVRowSchema = object(() => ({
  bestMatchOnline: withDefault(boolean(), false),
  bestOnlineTvId: nullish(text()),
  bestOnlineTvName: nullish(text()),
  confidence: withDefault(number({ min: 0 }), 0),
  daysOffline: nullish(number()),
  lastSeen: nullish(text()),
  matchedCount: withDefault(integer({ min: 0 }), 0),
  name: nullish(text()),
  offlineTotal: withDefault(integer({ min: 0 }), 0),
  overlapRatio: withDefault(number({ min: 0 }), 0),
  reasons: optional(list(text())),
  score: withDefault(number({ min: 0 }), 0),
  tvId: text(),
  urgency: withDefault(text(), 'none'),
}));

/**
 * The row and totals schemas are consts declared further down, so they may only be read inside the
 * function. Both parts can be absent after parsing.
 */
export const FleetUptimeResponseSchema = object(() => ({
  periodEnd: text(),
  periodStart: text(),
  rows: optional(list(FleetUptimeRowSchema)),
  totals: optional(FleetUptimeTotalsSchema),
}));

/**
 * availabilityRatio has no default, so a screen without a ratio stays apart from one with a ratio
 * of 0; filling in 0 would make it look permanently offline. The seconds do fall back to 0 and are
 * not checked against each other: 3000 online and 500 offline parse with 3600 known.
 */
export const FleetUptimeRowSchema = object(() => ({
  availabilityRatio: nullish(number()),
  daysWithData: withDefault(integer({ min: 0 }), 0),
  /** the part of the period in which its state is known */
  knownSeconds: withDefault(integer({ min: 0 }), 0),
  longestOfflineSeconds: withDefault(integer({ min: 0 }), 0),
  networkId: nullish(text()),
  networkName: nullish(text()),
  offlineSeconds: withDefault(integer({ min: 0 }), 0),
  onlineSeconds: withDefault(integer({ min: 0 }), 0),
  ownerId: nullish(text()),
  ownerName: nullish(text()),
  sessions: withDefault(integer({ min: 0 }), 0),
  tvId: text(),
  tvName: nullish(text()),
}));

/**
 * Has the counters of a row except daysWithData, plus tvCount. As in a row, the ratio may be
 * absent or null, so a reader must handle that before doing arithmetic with it.
 */
export const FleetUptimeTotalsSchema = object(() => ({
  availabilityRatio: nullish(number()),
  knownSeconds: withDefault(integer({ min: 0 }), 0),
  longestOfflineSeconds: withDefault(integer({ min: 0 }), 0),
  offlineSeconds: withDefault(integer({ min: 0 }), 0),
  onlineSeconds: withDefault(integer({ min: 0 }), 0),
  sessions: withDefault(integer({ min: 0 }), 0),
  tvCount: withDefault(integer({ min: 0 }), 0),
}));

/**
 * staleAfterDays is a whole number, while daysOffline in a suspect may be a fraction such as 2.5.
 * The counts fall back to 0, but suspects stays absent when it is not sent, and userId is
 * required.
 */
export const TVDuplicationResponseSchema = object(() => ({
  offlineTvCount: withDefault(integer({ min: 0 }), 0),
  onlineTvCount: withDefault(integer({ min: 0 }), 0),
  staleAfterDays: withDefault(integer({ min: 0 }), 0),
  suspects: optional(list(DuplicateTVRowSchema)),
  userId: text(),
}));

/**
 * The total is not derived: offline 2 and online 3 without a total parse to a total of 0. Whoever
 * builds the counts has to send all three.
 */
export const TVStatusCountsSchema = object(() => ({
  offline: withDefault(integer({ min: 0 }), 0),
  online: withDefault(integer({ min: 0 }), 0),
  total: withDefault(integer({ min: 0 }), 0),
}));

/** All screens together. */
export const TVsOverviewResponseSchema = object(() => ({
  periodEnd: text(),
  periodStart: text(),
  statusCounts: optional(TVStatusCountsSchema),
  totals: optional(ExhibitionReportTotalsSchema),
}));

/** A chosen set of screens. */
export const TVsReportResponseSchema = object(() => ({
  periodEnd: text(),
  periodStart: text(),
  rows: optional(list(ExhibitionReportRowSchema)),
  statusCounts: optional(TVStatusCountsSchema),
  totals: optional(ExhibitionReportTotalsSchema),
  tvIds: optional(list(text())),
  tvs: optional(list(TVExhibitionRowSchema)),
}));
