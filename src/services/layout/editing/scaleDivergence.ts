/** Prices of a layout that are no longer those of the weighing scale. */
import type { LayoutBlock } from '../document/LayoutBlock';
import type { LayoutDocument } from '../document/LayoutDocument';
import type { PriceTableBlockSection, PriceTableItem, ProductItem } from '../document/goods';
import { pricesEqual } from '../products/prices';

/** A price-table item, or a product in the shape of one. */
export type DivergedScaleItem = Omit<PriceTableItem, 'userMoved'>;

/**
 * An item without a scale price never counts as diverged. pricesEqual forgives rounding, so 10
 * against 10.004 is still the same price.
 */
const isDiverged = (price: number, scalePrice: number | undefined): boolean =>
  typeof scalePrice === 'number' && !pricesEqual(price, scalePrice);

export const isPriceTableItemDiverged = ({
  price,
  scalePrice,
}: Pick<PriceTableItem, 'price' | 'scalePrice'>): boolean => isDiverged(price, scalePrice);

export const isProductScaleDiverged = ({
  priceAfter,
  scalePrice,
}: Pick<ProductItem, 'priceAfter' | 'scalePrice'>): boolean => isDiverged(priceAfter.value, scalePrice);

/**
 * Rows that are switched off are passed over, however far their price is from the scale's.
 */
export const divergedPriceTableItems = (sections: readonly PriceTableBlockSection[]): PriceTableItem[] =>
  sections.flatMap(({ items }) => items.filter((item) => item.isActive && isPriceTableItemDiverged(item)));

/** One for each name; the first counts. */
export function collectDivergedScaleItems(
  variants?: Partial<LayoutDocument['variants']>,
): DivergedScaleItem[] {
  // A Map gives its values back in the order they were added, so the list follows the variants and
  // their blocks.
  const found = new Map<string, DivergedScaleItem>();
  const blocks = Object.values(variants ?? {}).flatMap((variant) => variant.blocks ?? []);
  for (const item of blocks.flatMap(divergedItemsOf)) {
    // Only outer spaces and case are ignored: 'Picanha ' and 'picanha' are one item, while a name
    // with an accent differs from the same name without it.
    const key = item.name.trim().toLowerCase();
    if (!found.has(key)) found.set(key, item);
  }
  return [...found.values()];
}

/**
 * A block counts only while its own balanceSync is enabled; other kinds of blocks yield nothing.
 */
function divergedItemsOf(block: LayoutBlock): DivergedScaleItem[] {
  if (block.type === 'price_table' && block.props.balanceSync?.enabled) {
    return divergedPriceTableItems(block.props.sections);
  }
  if (block.type === 'product' && block.props.balanceSync?.enabled) {
    // The order is the product's place in the full list, taken before the others drop out: a
    // diverged second product keeps 1 even if the first one matches the scale.
    return block.props.products.flatMap((product, order) =>
      isProductScaleDiverged(product) ? [toItem(product, order)] : [],
    );
  }
  return [];
}

/**
 * Takes the plain values out of the product's fields, whether they are visible or not. The price
 * compared with the scale is priceAfter.
 */
const toItem = (
  { id, name, unit, priceAfter, scalePrice }: ProductItem,
  order: number,
): DivergedScaleItem => ({
  id,
  name: name.value,
  unit: unit.value,
  price: priceAfter.value,
  ...(scalePrice !== undefined && { scalePrice }),
  isActive: true,
  order,
});
