// Texts that a voice reads for the radio.

import { boolean, integer, matching, nullish, object, text, withDefault } from '../json';

/**
 * Describes how a text becomes speech for the radio: a narration is created from a source, a
 * script is requested and approved, and a voice then reads it. NarrationModelSchema carries the
 * state in between, where script, voice and audio may still be missing. Voices, quotas and the
 * settings for writing scripts have shapes of their own. The source is limited to three words on
 * creation but is any text when read back.
 */
export const NarrationCreateSchema = object(() => ({
  contentHash: nullish(text()),
  editorProjectId: nullish(text()),
  includePrices: withDefault(boolean(), true),
  mediaId: nullish(text()),
  /** a flyer, a media or the user's own text */
  source: matching(/^(encarte|media|free)$/),
}));

export const NarrationModelSchema = object(() => ({
  chars: withDefault(integer(), 0),
  costPoints: withDefault(integer(), 0),
  errorReason: nullish(text()),
  id: text(),
  includePrices: withDefault(boolean(), true),
  mediaId: nullish(text()),
  radioAudioId: nullish(text()),
  script: nullish(text()),
  source: text(),
  status: text(),
  voiceId: nullish(text()),
}));

/**
 * Null or absent is different from 0 here: 0 is a limit that allows nothing free, while null sets
 * no number.
 */
export const NarrationQuotaOverrideUpdateSchema = object(() => ({
  freeCharsMonth: nullish(integer({ min: 0, max: 1000000 })),
  freeGenerationsMonth: nullish(integer({ min: 0, max: 1000 })),
}));

/**
 * There are two allowances, one in characters and one in generations, so comparing only one of
 * them with its use does not show what is left. Only generationsUsed and charsUsed tell the use.
 */
export const NarrationQuotaStatusSchema = object(() => ({
  charsUsed: withDefault(integer(), 0),
  estimatedPoints: withDefault(integer(), 0),
  freeCharsMonth: withDefault(integer(), 0),
  freeGenerationsMonth: withDefault(integer(), 0),
  generationsUsed: withDefault(integer(), 0),
  month: text(),
  /** "points" when the free ones are used up */
  nextMode: withDefault(text(), 'points'),
}));

export const NarrationScriptApproveSchema = object(() => ({
  script: text({ min: 1, max: 4000 }),
}));

/**
 * The tone is checked against a pattern, but targetSeconds has no bounds here, so 0 and negative
 * numbers pass.
 */
export const NarrationScriptRequestSchema = object(() => ({
  imageUrl: nullish(text()),
  targetSeconds: nullish(integer()),
  tone: withDefault(matching(/^(animado|institucional)$/), 'animado'),
  userText: nullish(text({ max: 1000 })),
}));

/**
 * The limits fall back to 0 and not to null as in NarrationQuotaOverrideUpdateSchema. An update
 * that carries only a prompt therefore parses with both free limits at 0, so send the limits along
 * each time.
 */
export const NarrationSettingsUpdateSchema = object(() => ({
  /** how a script is written from a flyer */
  encartePrompt: nullish(text({ max: 4000 })),
  freeCharsMonth: withDefault(integer({ min: 0, max: 1000000 }), 0),
  freeGenerationsMonth: withDefault(integer({ min: 0, max: 1000 }), 0),
  /** how a script is written from an image */
  visionPrompt: nullish(text({ max: 4000 })),
}));

/**
 * The voice has to be chosen, as voiceId has no default and must not be empty. A missing typeSlug
 * becomes "promocao".
 */
export const NarrationTtsRequestSchema = object(() => ({
  title: nullish(text({ max: 120 })),
  /** a promotion or an announcement */
  typeSlug: withDefault(matching(/^(promocao|aviso)$/), 'promocao'),
  voiceId: text({ min: 1 }),
}));

export const NarrationVoiceSchema = object(() => ({
  friendlyName: text(),
  previewUrl: nullish(text()),
  voiceId: text(),
}));

/**
 * There is no voiceId in the body, so the voice must be named elsewhere in the request. A missing
 * active reads as true.
 */
export const NarrationVoiceUpsertSchema = object(() => ({
  active: withDefault(boolean(), true),
  friendlyName: text({ min: 1, max: 60 }),
  previewUrl: nullish(text()),
  sortOrder: withDefault(integer(), 0),
}));
