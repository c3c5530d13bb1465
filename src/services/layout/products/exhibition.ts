/** Which products a block may show, and which one it shows now. */
import type { ProductItem } from '../document/goods';

export const PRODUCT_VARIANTS = [
  { id: 'classic', label: 'Clássico' },
  { id: 'bold-price', label: 'Preço em Destaque' },
  { id: 'tag-discount', label: 'Selo de Desconto' },
  { id: 'split-left', label: 'Imagem à Esquerda' },
  { id: 'minimal', label: 'Minimalista' },
  { id: 'promo-strike', label: 'Promoção (Riscado)' },
  { id: 'spotlight', label: 'Imagem de Fundo' },
  { id: 'dark-card', label: 'Cartão Escuro' },
  { id: 'light-card', label: 'Cartão Claro' },
  { id: 'price-focus', label: 'Foco no Preço' },
  { id: 'elegant', label: 'Elegante' },
  { id: 'badge-corner', label: 'Etiqueta no Canto' },
] as const;

export type ProductVariant = (typeof PRODUCT_VARIANTS)[number]['id'];

export interface CategoryChoice {
  categoryFilter?: readonly string[] | undefined;
  /** The one that a price table shows beside the block; it counts before the filter. */
  syncCategory?: string | null | undefined;
}

/** Tells which rows of a price table are about a product, however each of them writes its name. */
export const productMatchKey = (name: string): string =>
  name
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase()
    .replace(/[^a-z0-9 ]+/g, ' ')
    .replace(/\s+/g, ' ')
    .trim();

export const productCategory = ({ category }: Pick<ProductItem, 'category'>): string => category ?? 'other';

export const productHasImage = ({ imageUrl }: Pick<ProductItem, 'imageUrl'>): boolean =>
  imageUrl.visible && imageUrl.value.trim() !== '';

export const productsMissingImage = (products: readonly ProductItem[]): ProductItem[] =>
  products.filter((product) => !productHasImage(product));

export function filterProductsByCategory(
  products: readonly ProductItem[],
  { categoryFilter = [], syncCategory }: CategoryChoice,
): ProductItem[] {
  const wanted = syncCategory ? [syncCategory] : categoryFilter;
  return products.filter((product) => wanted.length === 0 || wanted.includes(productCategory(product)));
}

/** A category without products shows them all: better than an empty place. */
export function resolveExhibitedProducts(
  products: readonly ProductItem[],
  { hideMissingImage = false, ...choice }: CategoryChoice & { hideMissingImage?: boolean },
): ProductItem[] {
  const chosen = filterProductsByCategory(products, choice);
  const candidates = chosen.length > 0 ? chosen : [...products];
  return hideMissingImage ? candidates.filter(productHasImage) : candidates;
}

/** Blocks with the same list and different ordinals show different products. */
export function pickUniqueProduct(
  products: readonly ProductItem[],
  tick: number,
  ordinal: number,
): { product: ProductItem; index: number } | null {
  const count = products.length;
  const index = (((tick + ordinal) % count) + count) % count;
  const product = products[index];
  return product ? { product, index } : null;
}
