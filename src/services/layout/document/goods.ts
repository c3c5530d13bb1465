/** The things with a price that blocks show: products, and the rows of price tables. */
import * as v from 'valibot';

import { flagOr, listOf, maybe, numberOr, textOr } from './reading';

export interface ProductField<T> {
  value: T;
  visible: boolean;
}

/** What the document doesn't say isn't shown: a price of zero would be a promise. */
const fieldOf = <T extends string | number>(value: v.GenericSchema<unknown, T>, otherwise: T) =>
  v.fallback(v.object({ value, visible: flagOr(true) }), (): ProductField<T> => ({
    value: otherwise,
    visible: false,
  }));

const price = v.pipe(v.number(), v.finite());
const textField = fieldOf(v.string(), '');
const numberField = fieldOf(price, 0);

const priceHistoryEntrySchema = v.object({
  price,
  /** ISO 8601. */
  at: v.string(),
  /** "scale" for a weighing scale. */
  source: v.string(),
});

export type PriceHistoryEntry = v.InferOutput<typeof priceHistoryEntrySchema>;

export const productItemSchema = v.object({
  id: textOr(''),
  name: textField,
  imageUrl: textField,
  unit: textField,
  /** Shown struck through. */
  priceBefore: numberField,
  priceAfter: numberField,
  discountPercent: numberField,
  description: textField,
  category: maybe(v.string()),
  /** The oldest first. */
  priceHistory: maybe(v.array(priceHistoryEntrySchema)),
  scalePrice: maybe(price),
});

export type ProductItem = v.InferOutput<typeof productItemSchema>;

const priceTableItemSchema = v.object({
  id: textOr(''),
  name: textOr(''),
  unit: textOr('kg'),
  /** Without one there is no row. */
  price,
  isActive: flagOr(true),
  order: numberOr(0),
  scalePrice: maybe(price),
  /** The editor has moved it from another section. */
  userMoved: maybe(v.boolean()),
});

export type PriceTableItem = v.InferOutput<typeof priceTableItemSchema>;

export const priceTableBlockSectionSchema = v.object({
  id: maybe(v.string()),
  /** One of `PRICE_TABLE_SECTION_TYPES`, or one that this version doesn't know. */
  sectionType: textOr('other'),
  /** Takes the place of the title that the type has. */
  label: maybe(v.string()),
  icon: maybe(v.string()),
  categoryId: maybe(v.string()),
  items: listOf(priceTableItemSchema),
});

export type PriceTableBlockSection = v.InferOutput<typeof priceTableBlockSectionSchema>;
