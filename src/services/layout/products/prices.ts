/** Prices in reais: how they are written, and what their history tells. */
import type { PriceHistoryEntry, ProductItem } from '../document/goods';

export const PRICE_HISTORY_MAX = 8;
export const PRICE_CORRECTION_WINDOW_MS = 300_000;
export const PRICE_EPSILON = 0.005;

export const pricesEqual = (a: number, b: number): boolean => Math.abs(a - b) <= PRICE_EPSILON;

/** A price that replaces one of a few minutes ago corrects it. Repeated readings of one price leave no trace. */
export function recordPriceChange(
  history: readonly PriceHistoryEntry[] = [],
  price: number,
  source: string,
  at = new Date().toISOString(),
  windowMs = PRICE_CORRECTION_WINDOW_MS,
): readonly PriceHistoryEntry[] {
  const entry = { price: safePrice(price), at, source };
  const newest = history.at(-1);
  if (newest && pricesEqual(newest.price, entry.price)) return history;
  const ageMs = newest ? Date.parse(at) - Date.parse(newest.at) : Number.NaN;
  const isCorrection = ageMs >= 0 && ageMs <= windowMs;
  return [...(isCorrection ? history.slice(0, -1) : history), entry].slice(-PRICE_HISTORY_MAX);
}

/** A product is on offer when the last other price that it had was higher. */
export function resolveIntelligentPrice({
  priceAfter,
  priceHistory = [],
}: Pick<ProductItem, 'priceAfter' | 'priceHistory'>): {
  after: number;
  before: number | null;
  isPromo: boolean;
} {
  const after = priceAfter.value;
  const former = [...priceHistory]
    .reverse()
    .find(({ price }) => Number.isFinite(price) && !pricesEqual(price, after));
  const isPromo = former !== undefined && former.price > after;
  return { after, before: isPromo ? former.price : null, isPromo };
}

export function applyPriceChangeToProduct(
  product: ProductItem,
  price: number,
  source: string,
  at = new Date().toISOString(),
): ProductItem {
  const value = safePrice(price);
  const changed: ProductItem = {
    ...product,
    priceHistory: [...recordPriceChange(product.priceHistory, value, source, at)],
    priceAfter: { value, visible: true },
    ...(source === 'scale' && { scalePrice: value }),
  };
  const { before, isPromo } = resolveIntelligentPrice(changed);
  return {
    ...changed,
    priceBefore: { value: before ?? product.priceBefore.value, visible: isPromo },
    discountPercent: { ...product.discountPercent, visible: isPromo },
  };
}

export function computeDiscountPercent(before: number, after: number): number {
  if (!(before > 0 && after >= 0 && after < before)) return 0;
  return Math.round(((before - after) / before) * 100);
}

/** The discount that the editor has set, else the one between the two prices on show. */
export function effectiveDiscountPercent({
  discountPercent,
  priceBefore,
  priceAfter,
}: Pick<ProductItem, 'discountPercent' | 'priceBefore' | 'priceAfter'>): number {
  if (discountPercent.visible && discountPercent.value > 0) return discountPercent.value;
  if (!priceBefore.visible || !priceAfter.visible) return 0;
  return computeDiscountPercent(priceBefore.value, priceAfter.value);
}

export const formatPriceBRL = (price: number): string => `R$ ${price.toFixed(2).replace('.', ',')}`;

const safePrice = (price: number): number => (Number.isFinite(price) ? Math.max(0, price) : 0);
