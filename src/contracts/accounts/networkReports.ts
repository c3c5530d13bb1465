// What the branches of a chain showed.

import { ExhibitionReportTotalsSchema } from '../fleet/exhibition';
import { integer, list, nullish, object, optional, text, withDefault } from '../json';
import { NetworkRoleSchema } from './networks';

export const BranchExhibitionRowSchema = object(() => ({
  branchName: nullish(text()),
  branchUserId: text(),
  cnpj: nullish(text()),
  mediaCount: withDefault(integer({ min: 0 }), 0),
  playCount: withDefault(integer({ min: 0 }), 0),
  totalViewSeconds: withDefault(integer({ min: 0 }), 0),
  tvCount: withDefault(integer({ min: 0 }), 0),
}));

export const BranchTVExhibitionResponseSchema = object(() => ({
  branchName: nullish(text()),
  branchUserId: text(),
  networkId: text(),
  periodEnd: text(),
  periodStart: text(),
  rows: optional(list(BranchTVExhibitionRowSchema)),
  totals: optional(ExhibitionReportTotalsSchema),
}));

export const BranchTVExhibitionRowSchema = object(() => ({
  completedCount: withDefault(integer({ min: 0 }), 0),
  errorCount: withDefault(integer({ min: 0 }), 0),
  mediaId: text(),
  mediaTitle: nullish(text()),
  periodEnd: text(),
  periodStart: text(),
  playCount: withDefault(integer({ min: 0 }), 0),
  skippedCount: withDefault(integer({ min: 0 }), 0),
  totalViewSeconds: withDefault(integer({ min: 0 }), 0),
  tvId: text(),
  tvName: nullish(text()),
}));

export const BranchesSummaryResponseSchema = object(() => ({
  branches: optional(list(BranchExhibitionRowSchema)),
  networkId: text(),
  periodEnd: text(),
  periodStart: text(),
  totals: optional(ExhibitionReportTotalsSchema),
}));

export const NetworkBranchDetailSchema = object(() => ({
  branchCode: nullish(text()),
  branchName: text(),
  /** Brazilian company number */
  cnpj: nullish(text()),
  mediaCount: withDefault(integer({ min: 0 }), 0),
  onlineTvCount: withDefault(integer({ min: 0 }), 0),
  role: NetworkRoleSchema,
  tvCount: withDefault(integer({ min: 0 }), 0),
  userEmail: nullish(text()),
  userId: text(),
}));

export const NetworkDashboardResponseSchema = object(() => ({
  networkId: text(),
  networkName: text(),
  offlineTvs: withDefault(integer({ min: 0 }), 0),
  onlineTvs: withDefault(integer({ min: 0 }), 0),
  totalBranches: withDefault(integer({ min: 0 }), 0),
  totalMedia: withDefault(integer({ min: 0 }), 0),
  totalTvs: withDefault(integer({ min: 0 }), 0),
}));

export const NetworkExhibitionRowSchema = object(() => ({
  mediaCount: withDefault(integer({ min: 0 }), 0),
  networkId: text(),
  networkName: nullish(text()),
  playCount: withDefault(integer({ min: 0 }), 0),
  totalBranches: withDefault(integer({ min: 0 }), 0),
  totalTvs: withDefault(integer({ min: 0 }), 0),
  totalViewSeconds: withDefault(integer({ min: 0 }), 0),
}));

export const NetworksOverviewResponseSchema = object(() => ({
  networks: optional(list(NetworkExhibitionRowSchema)),
  periodEnd: text(),
  periodStart: text(),
  totals: optional(ExhibitionReportTotalsSchema),
}));
