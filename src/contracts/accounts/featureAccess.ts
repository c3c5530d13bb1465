// Features that only some users have.

import { boolean, list, object, optional, text } from '../json';

export const FeatureAccessCheckResponseSchema = object(() => ({
  canUse: boolean(),
  feature: text(),
}));

export const FeatureAccessResponseSchema = object(() => ({
  blacklistedUsers: optional(list(text())),
  enabledNiches: optional(list(text())),
  enabledUsers: optional(list(text())),
  feature: text(),
}));

/** Replaces all settings of the feature. */
export const FeatureAccessUpdateSchema = object(() => ({
  blacklistedUsers: optional(list(text())),
  enabledNiches: optional(list(text())),
  enabledUsers: optional(list(text())),
}));

export const FeatureAvailabilityResponseSchema = object(() => ({
  aiGeneration: boolean(),
  hasAiProvider: boolean(),
  hasAiTemplate: boolean(),
  hasPointsPlan: boolean(),
  points: boolean(),
}));

export const FeatureUserAccessUpdateSchema = object(() => ({
  enabled: boolean(),
  userId: text(),
}));
