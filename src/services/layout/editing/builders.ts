/** What an editor puts on a page: new blocks, products, rows and sections. */
import * as v from 'valibot';

import {
  blockSchemas,
  type BlockType,
  type ImageBlock,
  type ImagePlaylistBlock,
  type LayoutBlock,
  type PriceTableBlock,
  type ProductBlock,
  type TextBlock,
} from '../document/LayoutBlock';
import type { PriceTableBlockSection, PriceTableItem, ProductField, ProductItem } from '../document/goods';

/** A block's place; what it shows is edited afterwards. */
export type BlockOverrides = Partial<Omit<LayoutBlock, 'type' | 'props'>>;

/** Each family counts for itself. */
function idsOf<T extends string>(): (prefix: T) => string {
  // Lives as long as the returned function, so a family has to keep its one maker; calling idsOf
  // again would start a new count at 1.
  let made = 0;
  // The time alone would repeat for two ids made within one millisecond; the counter keeps them
  // apart.
  return (prefix) => `${prefix}_${Date.now()}_${(made += 1)}`;
}

/**
 * Shared by the block types: a text block made first ends in _1, and an image block made after it
 * in _2.
 */
const blockId = idsOf<BlockType>();
const itemId = idsOf<'item'>();
const sectionId = idsOf<'sec'>();
const productId = idsOf<'prod'>();

/** Whatever else a caller hands in: what a new block shows and what kind it is are its own. */
const placed = <T extends LayoutBlock>(block: T, overrides: BlockOverrides): T => ({
  ...block,
  ...overrides,
  type: block.type,
  props: block.props,
});

/**
 * The parse fills in what is left out here and throws on a value that doesn't fit the schema.
 * Overrides are laid on afterwards, so they are not checked, and an id among them replaces the
 * generated one.
 */
export const makeTextBlock = (overrides: BlockOverrides = {}): TextBlock =>
  placed(
    v.parse(blockSchemas.text, { type: 'text', id: blockId('text'), props: { content: 'Texto' } }),
    overrides,
  );

export const makeImageBlock = (src = '', overrides: BlockOverrides = {}): ImageBlock =>
  placed(v.parse(blockSchemas.image, { type: 'image', id: blockId('image'), props: { src } }), overrides);

export const makeImagePlaylistBlock = (overrides: BlockOverrides = {}): ImagePlaylistBlock =>
  placed(
    v.parse(blockSchemas.image_playlist, { type: 'image_playlist', id: blockId('image_playlist') }),
    overrides,
  );

export const makePriceTableBlock = (overrides: BlockOverrides = {}): PriceTableBlock =>
  placed(v.parse(blockSchemas.price_table, { type: 'price_table', id: blockId('price_table') }), overrides);

/**
 * Holds one blank product from the start, which is parsed together with the block.
 */
export const makeProductBlock = (overrides: BlockOverrides = {}): ProductBlock =>
  placed(
    v.parse(blockSchemas.product, {
      type: 'product',
      id: blockId('product'),
      props: { products: [makeProductItem()] },
    }),
    overrides,
  );

export const makeProductField = <T>(value: T, visible = true): ProductField<T> => ({ value, visible });

/**
 * The former price and the discount start hidden; applyPriceChangeToProduct shows them once there
 * is an offer. An override replaces a whole field, value and visibility together.
 */
export const makeProductItem = (overrides: Partial<ProductItem> = {}): ProductItem => ({
  id: productId('prod'),
  name: makeProductField(''),
  imageUrl: makeProductField(''),
  unit: makeProductField('kg'),
  priceBefore: makeProductField(0, false),
  priceAfter: makeProductField(0),
  discountPercent: makeProductField(0, false),
  description: makeProductField(''),
  ...overrides,
});

/**
 * New rows share order 0, so a sort by order leaves them as they stand in the array until
 * moveItemBetweenSections numbers them.
 */
export const makePriceTableItem = (overrides: Partial<PriceTableItem> = {}): PriceTableItem => ({
  id: itemId('item'),
  name: '',
  unit: 'kg',
  price: 0,
  isActive: true,
  order: 0,
  ...overrides,
});

/**
 * Without an id the section is known to sectionKey by its type, so two of one type in a table
 * share a key.
 */
export const makePriceTableSection = (
  sectionType: string,
  items: PriceTableItem[] = [],
): PriceTableBlockSection => ({ sectionType, items });

/**
 * The id lets several sections of type 'other' stand in one table under different keys. An empty
 * label, icon or category is left out instead of being stored as an empty string.
 */
export const makeCustomSection = ({
  sectionType = 'other',
  items = [],
  label,
  icon,
  categoryId,
}: Partial<Omit<PriceTableBlockSection, 'id'>> = {}): PriceTableBlockSection => ({
  id: sectionId('sec'),
  sectionType,
  items,
  ...(label && { label }),
  ...(icon && { icon }),
  ...(categoryId && { categoryId }),
});
