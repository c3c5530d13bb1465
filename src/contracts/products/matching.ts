// Finds out whether a typed product exists already.

import { boolean, list, nullish, number, object, text, withDefault } from '../json';

/**
 * The flags isCertain and shouldAsk travel beside band, and nothing here makes the three agree.
 * Since band is plain text, a reader must also cope with other words than those named. An empty
 * diff list may mean that the list was left out.
 */
export const ProductMatchCandidateSchema = object(() => ({
  /** "certain", "suggest" or "different" */
  band: text(),
  barcode: nullish(text()),
  diffCandidate: withDefault(list(text()), []),
  diffTyped: withDefault(list(text()), []),
  imageUrl: nullish(text()),
  isCertain: boolean(),
  name: text(),
  priceBeforeDecimals: nullish(text()),
  priceBeforeInt: nullish(text()),
  priceDecimals: nullish(text()),
  priceInt: nullish(text()),
  productId: text(),
  reason: text(),
  score: number(),
  shouldAsk: boolean(),
  unit: nullish(text()),
}));

export const ProductMatchDiagnoseRequestSchema = object(() => ({
  a: text(),
  b: text(),
  barcodeA: nullish(text()),
  barcodeB: nullish(text()),
}));

export const ProductMatchDiagnoseResponseSchema = object(() => ({
  /** "certain", "suggest" or "different" */
  band: text(),
  diffA: list(text()),
  diffB: list(text()),
  isCertain: boolean(),
  isDifferent: boolean(),
  reason: text(),
  score: number(),
  shouldAsk: boolean(),
}));

export const ProductMatchRequestSchema = object(() => ({
  barcode: nullish(text()),
  name: text(),
}));

/**
 * A null or missing candidate is a valid answer, so test for it before reading anything inside.
 */
export const ProductMatchResponseSchema = object(() => ({
  candidate: nullish(ProductMatchCandidateSchema),
}));
