// Colours of items, customers and kinds of business, which should go together.

import {
  boolean,
  integer,
  list,
  map,
  matching,
  nullish,
  number,
  object,
  optional,
  text,
  withDefault,
} from '../json';
import { SeasonalGroupModelSchema } from './seasons';

/** How much matching colours count; 0 switches them off. */
export const ColorWeightsModelSchema = object(() => ({
  clientBoost: withDefault(integer({ min: 0, max: 200 }), 35),
  minAffinity: withDefault(number({ min: 0, max: 1 }), 0.35),
  nicheBoost: withDefault(integer({ min: 0, max: 200 }), 20),
}));

/** How many items of a kind have a colour profile. */
export const CoverageModelSchema = object(() => ({
  coveragePct: number(),
  kind: text(),
  stale: withDefault(integer(), 0),
  total: integer(),
  withOverride: integer(),
  withProfile: integer(),
  withoutProfile: integer(),
}));

export const CoverageResponseSchema = object(() => ({
  items: list(CoverageModelSchema),
}));

export const ItemPaletteListResponseSchema = object(() => ({
  items: list(ItemPaletteModelSchema),
  total: integer(),
}));

export const ItemPaletteModelSchema = object(() => ({
  itemId: text(),
  /** "background" or "ai_template" */
  kind: text(),
  name: text(),
  palette: optional(list(text())),
  paletteOverride: withDefault(boolean(), false),
  thumbnailUrl: nullish(text()),
}));

export const NicheFallbackConfigModelSchema = object(() => ({
  /** where to search next when a niche has nothing */
  mapping: optional(map(list(text()))),
}));

export const NicheVisualListResponseSchema = object(() => ({
  items: list(NicheVisualModelSchema),
}));

export const NicheVisualModelSchema = object(() => ({
  defaultPalette: optional(list(text())),
  effectivePalette: optional(list(text())),
  groupAffinity: optional(map(number())),
  label: text(),
  niche: text(),
  overridePalette: nullish(list(text())),
  seasonalGroups: optional(list(SeasonalGroupModelSchema)),
}));

export const SaveItemPaletteRequestSchema = object(() => ({
  itemId: text({ min: 1 }),
  kind: matching(/^(background|ai_template)$/),
  palette: list(text()),
}));

export const SaveNicheVisualRequestSchema = object(() => ({
  groupAffinity: nullish(map(number())),
  niche: text(),
  palette: nullish(list(text())),
}));
