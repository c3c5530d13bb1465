// The services that generate and find images.

import { boolean, integer, list, nullish, object, optional, text, withDefault } from '../json';

/** The key itself never leaves the server. */
export const AIProviderStatusSchema = object(() => ({
  configured: withDefault(boolean(), false),
  mask: nullish(text()),
  provider: text(),
}));

export const AIProvidersResponseSchema = object(() => ({
  providers: optional(list(AIProviderStatusSchema)),
}));

/**
 * An answer without healthy reads as unhealthy. Both upCount and total are sent as numbers and are
 * not derived from providers, so they may disagree with the list.
 */
export const GisHealthResponseSchema = object(() => ({
  healthy: withDefault(boolean(), false),
  providers: withDefault(list(GisProviderHealthResponseSchema), []),
  total: withDefault(integer(), 0),
  upCount: withDefault(integer(), 0),
}));

/**
 * latencyMs and warm may be missing, which is not the same as 0 or false: show them as unknown.
 * The status is free text, so handle values other than the expected ones.
 */
export const GisProviderHealthResponseSchema = object(() => ({
  detail: withDefault(text(), ''),
  enabled: withDefault(boolean(), true),
  hasToken: withDefault(boolean(), false),
  id: text(),
  label: withDefault(text(), ''),
  latencyMs: nullish(integer()),
  priority: withDefault(integer(), 100),
  status: withDefault(text(), 'unknown'),
  url: withDefault(text(), ''),
  warm: nullish(boolean()),
}));

/** One source of the image search. */
export const GisProviderInputSchema = object(() => ({
  enabled: withDefault(boolean(), true),
  id: nullish(text()),
  label: withDefault(text(), ''),
  priority: withDefault(integer(), 100),
  /** absent keeps the stored one */
  token: nullish(text()),
  url: withDefault(text(), ''),
}));

/**
 * The token itself is not part of this answer, only whether there is one and its mask. When a
 * provider is edited and sent back, leave token out to keep it; copying tokenMask into token would
 * send the mask as a new token.
 */
export const GisProviderResponseSchema = object(() => ({
  enabled: withDefault(boolean(), true),
  hasToken: withDefault(boolean(), false),
  id: text(),
  label: withDefault(text(), ''),
  priority: withDefault(integer(), 100),
  tokenMask: withDefault(text(), ''),
  url: withDefault(text(), ''),
}));

/**
 * The list is required here, unlike in AIProvidersResponseSchema, but it may be empty.
 */
export const GisProvidersUpdateSchema = object(() => ({
  providers: list(GisProviderInputSchema),
}));

/**
 * ok has no default, so an answer without it is invalid and does not count as a failed test.
 */
export const GisTestResponseSchema = object(() => ({
  detail: withDefault(text(), ''),
  ok: boolean(),
}));

/**
 * An empty key is refused, so this request cannot be used to clear one.
 */
export const SetAIProviderKeyRequestSchema = object(() => ({
  key: text({ min: 1, max: 4000 }),
}));
