// Requests for generated art, and what came of them.

import { boolean, integer, list, map, matching, nullish, object, optional, text, withDefault } from '../json';

/**
 * Defines what is exchanged when art is requested, be it from a template, a combo, a masked
 * design, a free prompt or a found image, and when earlier results are listed. Requests carry
 * length limits and patterns, whereas answers have few constraints and replace many absent values
 * with defaults. A request without a session ends up with an empty sessionId, so test for that and
 * not for null. Maps such as brandOverrides and fieldValues check that their values are text, but
 * not which keys they hold.
 */
export const AIGenerationItemSchema = object(() => ({
  imageUrl: withDefault(text(), ''),
  orientation: withDefault(text(), ''),
  pointsSpent: withDefault(integer(), 0),
  prompt: withDefault(text(), ''),
  sessionId: withDefault(text(), ''),
  sessionTitle: withDefault(text(), ''),
  templateId: withDefault(text(), ''),
  ts: nullish(text()),
  turnId: withDefault(text(), ''),
}));

export const AIGenerationsResponseSchema = object(() => ({
  items: optional(list(AIGenerationItemSchema)),
  nextCursor: nullish(text()),
}));

/**
 * The pattern is anchored at both ends, so "ask" passes and "ask me" is refused. As tutorials
 * holds only explicit choices, a lookup that finds nothing means on: compare the value with false
 * instead of testing whether it is truthy.
 */
export const AIUserPrefsModelSchema = object(() => ({
  bgRemovalPref: withDefault(matching(/^(ask|always|never)$/), 'ask'),
  suggestionsEnabled: withDefault(boolean(), true),
  /** those that the user switched on or off; all others are on */
  tutorials: optional(map(boolean())),
}));

/**
 * The limit on images is a number of entries, not a length: five pass and a sixth makes the whole
 * request invalid. Only fieldKey is required, as the kind and label have defaults.
 */
export const FieldSuggestionRequestSchema = object(() => ({
  /** earlier answers, by the label of their field */
  context: optional(map(text())),
  fieldKey: text({ min: 1, max: 100 }),
  fieldKind: withDefault(text({ max: 30 }), 'text'),
  fieldLabel: withDefault(text({ max: 200 }), ''),
  images: optional(list(text(), { max: 5 })),
}));

/**
 * An answer may lack options whatever its inputWidget says, so the list needs a fallback. Without
 * the flag, allowCustom reads as true.
 */
export const FieldSuggestionResponseSchema = object(() => ({
  allowCustom: withDefault(boolean(), true),
  inputWidget: withDefault(text(), 'text'),
  options: optional(list(text())),
  pointsSpent: withDefault(integer(), 0),
  question: withDefault(text(), ''),
  source: withDefault(text(), ''),
}));

/**
 * The prompt may stay empty here, as comboId alone names what to generate. A free or design
 * request has no such source and needs at least one character.
 */
export const GenerateComboRequestSchema = object(() => ({
  brandOverrides: optional(map(text())),
  comboId: text({ min: 1, max: 80 }),
  /** goes into every art */
  prompt: withDefault(text({ max: 2000 }), ''),
  sessionId: withDefault(text({ max: 80 }), ''),
  sessionTitle: withDefault(text({ max: 200 }), ''),
}));

/**
 * A combo yields a list of images under a single turnId. The list may be absent while status and
 * turnId are still there, so an answer without images is valid.
 */
export const GenerateComboResponseSchema = object(() => ({
  imageUrls: optional(list(text())),
  pointsSpent: withDefault(integer(), 0),
  status: text(),
  turnId: text(),
}));

/** The mask tells which part of the design may be decorated. */
export const GenerateDesignRequestSchema = object(() => ({
  baseImageUrl: withDefault(text({ max: 2000 }), ''),
  brandOverrides: optional(map(text())),
  maskUrl: text({ min: 1, max: 2000 }),
  orientation: withDefault(matching(/^(landscape|portrait)$/), 'landscape'),
  projectId: text({ min: 1, max: 80 }),
  prompt: text({ min: 1, max: 2000 }),
  sessionId: withDefault(text({ max: 80 }), ''),
  sessionTitle: withDefault(text({ max: 200 }), ''),
}));

/** Without a template. */
export const GenerateFreeRequestSchema = object(() => ({
  attachments: optional(list(text(), { max: 5 })),
  brandOverrides: optional(map(text())),
  orientation: withDefault(matching(/^(landscape|portrait)$/), 'landscape'),
  prompt: text({ min: 1, max: 2000 }),
  sessionId: withDefault(text({ max: 80 }), ''),
  sessionTitle: withDefault(text({ max: 200 }), ''),
}));

/**
 * There is no prompt here: templateId and fieldValues supply the content. Mind the different
 * limits, as templateId may have 200 characters but campaignId and sessionId only 80.
 */
export const GenerateRequestSchema = object(() => ({
  brandOnly: withDefault(boolean(), false),
  brandOverrides: optional(map(text())),
  campaignId: withDefault(text({ max: 80 }), ''),
  /** by the key of the field */
  fieldValues: optional(map(text())),
  sessionId: withDefault(text({ max: 80 }), ''),
  sessionTitle: withDefault(text({ max: 200 }), ''),
  templateId: text({ min: 1, max: 200 }),
}));

/**
 * The image may be null or absent even in a valid answer, so check imageUrl before showing it.
 */
export const GenerateResponseSchema = object(() => ({
  imageUrl: nullish(text()),
  pointsSpent: withDefault(integer(), 0),
  status: text(),
  turnId: text(),
}));

/** Asks for a new image in the spirit of one that was found. */
export const RegenerateFromImageRequestSchema = object(() => ({
  query: withDefault(text({ max: 200 }), ''),
  sourceImageUrl: text({ min: 1, max: 2000 }),
}));

/**
 * Unlike the answer to a template request, this one must have an imageUrl. Its turnId may be
 * empty, though, and an empty one cannot be used for a vote, which needs at least one character.
 */
export const RegenerateFromImageResponseSchema = object(() => ({
  imageId: withDefault(text(), ''),
  imageUrl: text(),
  pointsSpent: withDefault(integer(), 0),
  turnId: withDefault(text(), ''),
}));
