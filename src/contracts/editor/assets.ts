// Products and backgrounds of the design editor's catalogue.

import {
  boolean,
  dateTime,
  integer,
  list,
  nullish,
  object,
  oneOf,
  optional,
  text,
  withDefault,
} from '../json';
import { GeoTargetingModelSchema } from '../recommendations/places';
import { SeasonalMarkModelSchema, SeasonalityModelSchema } from '../recommendations/seasons';

/**
 * Describes the catalogue's products and backgrounds as they are created, listed, looked up by id
 * and changed. One shape serves both kinds, so fields that suit only a product, such as barcode
 * and price, may be missing. Requests limit lengths and allowed values, while responses accept
 * plain text. Rules for place and season come from the recommendations modules and are nested
 * whole.
 */
export const CreateEditorAssetRequestSchema = object(() => ({
  barcode: nullish(text({ max: 64 })),
  category: nullish(text()),
  categoryIds: nullish(list(text())),
  description: nullish(text({ max: 2000 })),
  /** 4:5, for social networks */
  feedImageUrl: nullish(text({ max: 1000 })),
  /** absent or without pins means everywhere */
  geoTargeting: nullish(GeoTargetingModelSchema),
  imageUrl: text({ min: 1, max: 1000 }),
  /** more pictures of the same thing */
  images: nullish(list(text(), { max: 50 })),
  /** cannot change later */
  kind: oneOf('product', 'background'),
  landscapeImageUrl: nullish(text({ max: 1000 })),
  name: text({ min: 1, max: 200 }),
  niche: nullish(text({ max: 40 })),
  niches: nullish(list(text())),
  portraitImageUrl: nullish(text({ max: 1000 })),
  priceDecimals: nullish(text({ max: 2 })),
  priceInt: nullish(text({ max: 12 })),
  /** absent or empty means always */
  seasonality: nullish(SeasonalityModelSchema),
  tags: optional(list(text())),
  templateIds: nullish(list(text())),
  thumbnailUrl: nullish(text()),
  unit: nullish(text({ max: 20 })),
  variationNames: nullish(list(text(), { max: 50 })),
}));

/**
 * When fallbackNiche is set, the items come from that niche and not from the user's own, so a view
 * should not present them as the user's. An absent total reads as 0 even if items are there; use
 * nextCursor to decide whether to go on.
 */
export const EditorAssetListResponseSchema = object(() => ({
  /** searched instead, as the user's own niche had nothing */
  fallbackNiche: nullish(text()),
  items: optional(list(EditorAssetResponseSchema)),
  /** null on the last page */
  nextCursor: nullish(text()),
  /** the image search may have more */
  suggestGoogle: withDefault(boolean(), false),
  total: withDefault(integer(), 0),
}));

/**
 * Only assetId, imageUrl, kind and name are required. kind and status are free text here although
 * the requests restrict them, so a new value does not make a whole list fail. The price comes as
 * two texts: priceInt 12 with priceDecimals 05 stands for 12.05, and turning 05 into a number
 * would lose its zero and read as 12.5 when joined again.
 */
export const EditorAssetResponseSchema = object(() => ({
  assetId: text(),
  barcode: nullish(text()),
  category: nullish(text()),
  categoryIds: optional(list(text())),
  createdAt: nullish(dateTime()),
  createdBy: nullish(text()),
  description: nullish(text()),
  feedImageUrl: nullish(text()),
  geoTargeting: optional(GeoTargetingModelSchema),
  heroCropUrl: nullish(text()),
  imageUrl: text(),
  images: optional(list(text())),
  isGeoMatch: withDefault(boolean(), false),
  kind: text(),
  landscapeImageUrl: nullish(text()),
  name: text(),
  narrationName: nullish(text()),
  niche: nullish(text()),
  niches: optional(list(text())),
  portraitImageUrl: nullish(text()),
  priceDecimals: nullish(text()),
  priceInt: nullish(text()),
  seasonal: nullish(SeasonalMarkModelSchema),
  seasonality: optional(SeasonalityModelSchema),
  /** "active" or "archived" */
  status: withDefault(text(), 'active'),
  tags: optional(list(text())),
  templateIds: optional(list(text())),
  thumbnailUrl: nullish(text()),
  unit: nullish(text()),
  updatedAt: nullish(dateTime()),
  variationNames: optional(list(text())),
}));

/**
 * One request takes at most 200 ids, so a caller with 450 has to split them into 200, 200 and 50.
 */
export const ResolveAssetsByIdsRequestSchema = object(() => ({
  ids: optional(list(text(), { max: 200 })),
}));

/**
 * There is no kind, as it is fixed at creation, but status can be set, which is how an asset is
 * archived or brought back. Nothing is defaulted, so a left-out field stays distinct from an
 * emptied list. The limits match those at creation, so change both together; otherwise an asset
 * could be created with a value that an edit then rejects. imageUrl and name may be left out but
 * not emptied.
 */
export const UpdateEditorAssetRequestSchema = object(() => ({
  barcode: nullish(text({ max: 64 })),
  category: nullish(text()),
  categoryIds: nullish(list(text())),
  description: nullish(text({ max: 2000 })),
  feedImageUrl: nullish(text({ max: 1000 })),
  geoTargeting: nullish(GeoTargetingModelSchema),
  imageUrl: nullish(text({ min: 1, max: 1000 })),
  images: nullish(list(text(), { max: 50 })),
  landscapeImageUrl: nullish(text({ max: 1000 })),
  name: nullish(text({ min: 1, max: 200 })),
  niche: nullish(text({ max: 40 })),
  niches: nullish(list(text())),
  portraitImageUrl: nullish(text({ max: 1000 })),
  priceDecimals: nullish(text({ max: 2 })),
  priceInt: nullish(text({ max: 12 })),
  seasonality: nullish(SeasonalityModelSchema),
  status: nullish(oneOf('active', 'archived')),
  tags: nullish(list(text())),
  templateIds: nullish(list(text())),
  thumbnailUrl: nullish(text()),
  unit: nullish(text({ max: 20 })),
  variationNames: nullish(list(text(), { max: 50 })),
}));
