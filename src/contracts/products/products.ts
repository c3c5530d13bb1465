// Products with their prices, pictures and the place where each fact came from.

import { EditorAssetResponseSchema } from '../editor/assets';
import {
  boolean,
  dateTime,
  integer,
  list,
  map,
  nullish,
  number,
  object,
  optional,
  text,
  withDefault,
} from '../json';
import { SeasonalMarkModelSchema } from '../recommendations/seasons';

/**
 * An empty list is refused, so a caller with nothing to create must not send the request. Larger
 * jobs have to be split: 450 products take three requests, of 200, 200 and 50.
 */
export const BulkCreateProductsRequestSchema = object(() => ({
  items: list(BulkProductItemSchema, { min: 1, max: 200 }),
}));

/**
 * Some items can succeed while others fail, so created and errors may both be filled in one reply.
 * The values in errors are all text: an index arrives as "3" and must be turned into a number
 * before it is used to find the item.
 */
export const BulkCreateProductsResponseSchema = object(() => ({
  created: optional(list(EditorAssetResponseSchema)),
  createdCount: withDefault(integer(), 0),
  /** each names the index of its item */
  errors: optional(list(map(text()))),
}));

/**
 * Only name is required. The price travels as two texts, so 12.90 goes as "12" in priceInt and
 * "90" in priceDecimals, which keeps the last zero that a number would lose. Their limits count
 * characters and do not demand digits. The limits on images, tags and variationNames count the
 * entries, not the length of each entry.
 */
export const BulkProductItemSchema = object(() => ({
  barcode: nullish(text({ max: 64 })),
  category: nullish(text()),
  description: nullish(text({ max: 2000 })),
  imageUrl: nullish(text({ max: 1000 })),
  images: optional(list(text(), { max: 50 })),
  name: text({ min: 1, max: 200 }),
  narrationName: nullish(text({ max: 200 })),
  niche: nullish(text({ max: 40 })),
  priceDecimals: nullish(text({ max: 2 })),
  priceInt: nullish(text({ max: 12 })),
  tags: optional(list(text(), { max: 100 })),
  unit: nullish(text({ max: 20 })),
  variationNames: optional(list(text(), { max: 50 })),
}));

/** Where each fact of a product was found. */
export const ProductOriginModelSchema = object(() => ({
  identity: withDefault(text(), 'exact'),
  image: withDefault(text(), 'none'),
  name: withDefault(text(), 'none'),
  /** "scale", "user", "user_stale", "asset" or "none" */
  price: withDefault(text(), 'none'),
  unit: withDefault(text(), 'none'),
}));

/**
 * The list itself may be missing while total falls back to 0, so a reader must supply its own
 * empty list before looping.
 */
export const ProductUnitListResponseSchema = object(() => ({
  items: optional(list(ProductUnitResponseSchema)),
  total: withDefault(integer(), 0),
}));

/**
 * A unit sent without its two flags counts as active and as not a system unit.
 */
export const ProductUnitResponseSchema = object(() => ({
  abbreviation: text(),
  createdAt: nullish(dateTime()),
  isActive: withDefault(boolean(), true),
  isSystem: withDefault(boolean(), false),
  name: text(),
  unitId: text(),
}));

/**
 * One hasScale stands for the whole list, while the scale fields of ResolvedProductResponseSchema
 * speak of a single product. A false may also mean that the flag was left out.
 */
export const ResolvedProductListResponseSchema = object(() => ({
  hasScale: withDefault(boolean(), false),
  items: optional(list(ResolvedProductResponseSchema)),
  total: withDefault(integer(), 0),
}));

/** A product as put together from the catalogue, the account and its scales. */
export const ResolvedProductResponseSchema = object(() => ({
  assetId: nullish(text()),
  barcode: nullish(text()),
  categoryIds: optional(list(text())),
  hasImage: withDefault(boolean(), false),
  hasPrice: withDefault(boolean(), false),
  hasScaleDivergence: withDefault(boolean(), false),
  imageUrl: nullish(text()),
  images: optional(list(text())),
  isMine: withDefault(boolean(), false),
  isPublishable: withDefault(boolean(), false),
  name: text(),
  narrationName: nullish(text()),
  origin: optional(ProductOriginModelSchema),
  priceBeforeDecimals: nullish(text()),
  priceBeforeInt: nullish(text()),
  priceDecimals: nullish(text()),
  priceInt: nullish(text()),
  productKey: text(),
  scaleCode: nullish(text()),
  scaleDeviceId: nullish(text()),
  scalePrice: nullish(number()),
  scalePriceByTv: optional(map(number())),
  thumbnailUrl: nullish(text()),
  unit: nullish(text()),
  userProductId: nullish(text()),
}));

/**
 * Here total is read as sent and not counted from items, so a total of 120 beside 20 items passes.
 */
export const UserProductListResponseSchema = object(() => ({
  items: optional(list(UserProductResponseSchema)),
  total: withDefault(integer(), 0),
}));

/** A product that only this account sees. */
export const UserProductResponseSchema = object(() => ({
  barcode: nullish(text()),
  bgRemovalStatus: nullish(text()),
  createdAt: nullish(dateTime()),
  /** it existed already and was not created again */
  deduped: withDefault(boolean(), false),
  description: nullish(text()),
  imageOverride: withDefault(boolean(), false),
  imageUrl: nullish(text()),
  imageUrlNoBg: nullish(text()),
  images: optional(list(text())),
  isActive: withDefault(boolean(), true),
  isMyProduct: withDefault(boolean(), true),
  name: text(),
  nameOverride: withDefault(boolean(), false),
  priceBeforeDecimals: nullish(text()),
  priceBeforeInt: nullish(text()),
  priceDecimals: nullish(text()),
  priceInt: nullish(text()),
  priceUpdated: withDefault(boolean(), false),
  productId: text(),
  seasonal: nullish(SeasonalMarkModelSchema),
  sourceName: nullish(text()),
  thumbnailUrl: nullish(text()),
  unit: nullish(text()),
  updatedAt: nullish(dateTime()),
}));
