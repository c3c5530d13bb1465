// What applications of partners may see and do.

import { base64, boolean, integer, list, map, nullish, object, optional, text, withDefault } from '../json';
import { BusinessNicheSchema } from './profile';

export const BodyPublishExternalContentApiExternalTvs_TvId_PublishPostSchema = object(() => ({
  description: nullish(text()),
  duration: nullish(integer()),
  file: base64(),
  priority: withDefault(integer(), 1),
  title: text(),
}));

export const ExternalHealthResponseSchema = object(() => ({
  services: map(text()),
  status: text(),
  timestamp: text(),
  version: text(),
}));

export const ExternalInvitationRequestSchema = object(() => ({
  email: text(),
  /** a subscription that the customer pays already */
  gatewaySubscriptionRef: nullish(text()),
  name: nullish(text()),
  niche: withDefault(BusinessNicheSchema, 'others'),
  planId: nullish(text()),
}));

export const ExternalInvitationResponseSchema = object(() => ({
  alreadyExisted: withDefault(boolean(), false),
  contractId: nullish(text()),
  email: text(),
  inviteLink: nullish(text()),
  userId: text(),
}));

export const ExternalPublishResponseSchema = object(() => ({
  mediaId: text(),
  message: text(),
  publicationId: text(),
  status: text(),
  success: boolean(),
  tvId: text(),
}));

export const ExternalTVSchema = object(() => ({
  capabilities: optional(list(text())),
  description: withDefault(text(), ''),
  id: text(),
  isOnline: withDefault(boolean(), false),
  lastSeen: nullish(text()),
  /** seconds that published content may last */
  maxDuration: withDefault(integer(), 300),
  name: text(),
  orientation: withDefault(text(), 'landscape'),
  status: withDefault(text(), 'offline'),
}));

export const ExternalTokenInfoResponseSchema = object(() => ({
  appName: text(),
  expiresAt: nullish(text()),
  issuedAt: text(),
  scopes: list(text()),
  tokenType: withDefault(text(), 'Bearer'),
  userId: text(),
}));

export const ExternalUserProfileSchema = object(() => ({
  createdAt: nullish(text()),
  displayName: text(),
  email: text(),
  lastLogin: nullish(text()),
  photoUrl: nullish(text()),
  userId: text(),
}));

export const ExternalUserStatsResponseSchema = object(() => ({
  activeTvs: withDefault(integer(), 0),
  lastActivity: nullish(text()),
  totalMedia: withDefault(integer(), 0),
  totalPublications: withDefault(integer(), 0),
  totalTvs: withDefault(integer(), 0),
}));
