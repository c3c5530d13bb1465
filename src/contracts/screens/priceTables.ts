// The list of products and prices that a shop's screen shows, and the scales that feed it.

import {
  boolean,
  dateTime,
  integer,
  list,
  map,
  nullish,
  number,
  object,
  oneOf,
  optional,
  strictObject,
  text,
  withDefault,
} from '../json';

export const MinPriceConfigResponseSchema = object(() => ({
  current: MinPriceConfigSchemaSchema,
  default: MinPriceConfigSchemaSchema,
}));

export const MinPriceConfigSchemaSchema = object(() => ({
  minPrice: withDefault(text({ max: 16 }), '0'),
}));

/** Prices are split into whole reais and cents. */
export const PriceHistoryEntrySchema = object(() => ({
  changedAt: dateTime(),
  priceBeforeDecimals: nullish(text()),
  priceBeforeInt: nullish(text()),
  priceDecimals: nullish(text()),
  priceInt: nullish(text()),
  source: nullish(text()),
}));

export const PriceHistoryResponseSchema = object(() => ({
  items: optional(list(PriceHistoryEntrySchema)),
  productId: text(),
  total: withDefault(integer(), 0),
}));

/** A block of a screen's layout that can take its prices from a scale. */
export const PriceTableBlockInfoSchema = object(() => ({
  /** the scale client that feeds the block */
  balanceSyncDeviceId: nullish(text()),
  blockId: text(),
  blockType: withDefault(text(), 'price_table'),
  itemCount: withDefault(integer(), 0),
  title: text(),
}));

export const PriceTableBlocksResponseSchema = object(() => ({
  tvs: list(TVWithBlocksSchema),
  userNiche: text(),
}));

export const PriceTableItemSchema = object(() => ({
  createdAt: text(),
  id: text(),
  /** false hides the item and keeps it in the table */
  isActive: withDefault(boolean(), true),
  name: text({ min: 1, max: 100 }),
  order: integer({ min: 0 }),
  price: number({ min: 0 }),
  /** what the price is for, such as "kg" or "un" */
  unit: withDefault(text({ max: 20 }), 'kg'),
  updatedAt: text(),
}));

export const PriceTableItemCreateSchema = strictObject(() => ({
  isActive: withDefault(boolean(), true),
  name: text({ min: 1, max: 100 }),
  order: nullish(integer({ min: 0 })),
  price: number({ min: 0 }),
  unit: withDefault(text({ max: 20 }), 'kg'),
}));

/** An absent field leaves its value unchanged. */
export const PriceTableItemUpdateSchema = strictObject(() => ({
  isActive: nullish(boolean()),
  name: nullish(text({ min: 1, max: 100 })),
  order: nullish(integer({ min: 0 })),
  price: nullish(number({ min: 0 })),
  unit: nullish(text({ max: 20 })),
}));

export const PriceTableResponseSchema = object(() => ({
  createdAt: text(),
  priceTableId: text(),
  /** by section name, in the order in which the screen shows them */
  sections: map(list(PriceTableItemSchema)),
  tvId: text(),
  updatedAt: text(),
}));

/** "other" is only for products that no other section claims. */
export const PriceTableSectionSchema = oneOf('bovine', 'pork', 'poultry', 'processed', 'other');

/** Each section named here is replaced as a whole; the others stay. */
export const PriceTableSectionsUpdateSchema = strictObject(() => ({
  sections: map(list(PriceTableItemSchema)),
}));

/** A screen with the price blocks of its layout. */
export const TVWithBlocksSchema = object(() => ({
  blocks: list(PriceTableBlockInfoSchema),
  tvId: text(),
  tvName: text(),
}));
