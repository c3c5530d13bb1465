// Chains of shops, their branches and who may do what.

import {
  boolean,
  dateTime,
  either,
  integer,
  list,
  map,
  nullish,
  object,
  oneOf,
  strictObject,
  text,
  withDefault,
} from '../json';
import { PlaylistMediaItemInputSchema } from '../media/playlists';
import { BusinessNicheSchema } from './profile';

export const MembershipStatusSchema = oneOf('active', 'suspended', 'removed');

export const NetworkBroadcastRequestSchema = object(() => ({
  mediaList: list(PlaylistMediaItemInputSchema),
  reason: nullish(text()),
}));

export const NetworkBroadcastResponseSchema = object(() => ({
  failedTvs: withDefault(integer(), 0),
  networkId: text(),
  results: withDefault(list(map(either(text(), boolean()))), []),
  success: boolean(),
  timestamp: text(),
  totalTvs: withDefault(integer(), 0),
  updatedTvs: withDefault(integer(), 0),
}));

export const NetworkControlResponseSchema = object(() => ({
  message: text(),
  networkId: text(),
  success: boolean(),
  timestamp: text(),
  tvId: text(),
}));

export const NetworkCreateSchema = strictObject(() => ({
  metadata: nullish(map(text())),
  name: text({ min: 1, max: 200 }),
  niche: withDefault(BusinessNicheSchema, 'others'),
  ownerUserId: text(),
}));

export const NetworkListResponseSchema = object(() => ({
  /** 0 for all */
  limit: withDefault(integer({ min: 0 }), 0),
  networks: list(NetworkReadSchema),
  offset: withDefault(integer({ min: 0 }), 0),
  total: integer({ min: 0 }),
}));

export const NetworkMediaPlaylistRequestSchema = object(() => ({
  mediaList: list(PlaylistMediaItemInputSchema),
  reason: nullish(text()),
}));

export const NetworkMemberCreateSchema = strictObject(() => ({
  branchCode: nullish(text({ max: 50 })),
  branchName: text({ min: 1, max: 200 }),
  /** Brazilian company number */
  cnpj: nullish(text({ max: 20 })),
  legalName: nullish(text({ max: 200 })),
  role: withDefault(NetworkRoleSchema, 'viewer'),
  userId: text(),
}));

export const NetworkMemberListResponseSchema = object(() => ({
  /** 0 for all */
  limit: withDefault(integer({ min: 0 }), 0),
  members: list(NetworkMemberReadSchema),
  networkId: text(),
  offset: withDefault(integer({ min: 0 }), 0),
  total: integer({ min: 0 }),
}));

export const NetworkMemberReadSchema = object(() => ({
  branchCode: nullish(text()),
  branchName: text(),
  cnpj: nullish(text()),
  legalName: nullish(text()),
  linkedAt: nullish(dateTime()),
  linkedBy: text(),
  networkId: text(),
  role: NetworkRoleSchema,
  status: MembershipStatusSchema,
  userEmail: nullish(text()),
  userId: text(),
  userName: nullish(text()),
}));

export const NetworkMemberUpdateSchema = strictObject(() => ({
  branchCode: nullish(text({ max: 50 })),
  branchName: nullish(text({ max: 200 })),
  cnpj: nullish(text({ max: 20 })),
  legalName: nullish(text({ max: 200 })),
  role: nullish(NetworkRoleSchema),
  status: nullish(MembershipStatusSchema),
}));

export const NetworkReadSchema = object(() => ({
  createdAt: nullish(dateTime()),
  createdBy: text(),
  memberCount: withDefault(integer({ min: 0 }), 0),
  name: text(),
  networkId: text(),
  niche: BusinessNicheSchema,
  ownerUserId: text(),
  status: NetworkStatusSchema,
  updatedAt: nullish(dateTime()),
}));

/** Owners rule, managers run the branches, viewers only look. */
export const NetworkRoleSchema = oneOf('owner', 'manager', 'viewer');

export const NetworkStatusSchema = oneOf('active', 'suspended', 'archived');

export const NetworkTVItemSchema = object(() => ({
  branchName: nullish(text()),
  branchUserId: nullish(text()),
  mediaCount: withDefault(integer(), 0),
  name: nullish(text()),
  orientation: nullish(text()),
  status: withDefault(text(), 'offline'),
  tvId: text(),
}));

export const NetworkTVListResponseSchema = object(() => ({
  branchUserId: nullish(text()),
  networkId: text(),
  total: withDefault(integer(), 0),
  tvs: list(NetworkTVItemSchema),
}));

export const NetworkUpdateSchema = strictObject(() => ({
  name: nullish(text({ min: 1, max: 200 })),
  niche: nullish(BusinessNicheSchema),
  status: nullish(NetworkStatusSchema),
}));
