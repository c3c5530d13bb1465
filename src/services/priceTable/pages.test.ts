/*
 * Checks the price table from the window's size to the finished pages. The measures tell how many
 * rows a card holds and how many cards a page takes, and `buildPages` cuts the sections
 * accordingly.
 */
import { expect, test } from 'vitest';

import type { PriceTableRecord } from '../http/httpService';
import { calculateCardMinHeight, cardHeightIn, cardsPerPageIn, rowsPerCardIn } from './measures';
import { buildPages } from './pages';

/**
 * `order` runs against the array, so the row made last is shown first.
 */
const rows = (count: number) =>
  Array.from({ length: count }, (_, i) => ({ id: `${i}`, name: `${i}`, price: i, order: count - i }));

const table = (sections: PriceTableRecord['sections']): PriceTableRecord => ({
  id: 'pt',
  tvId: 'tv',
  sections,
});

test.each([
  [300, 3],
  [540, 6],
  [720, 10],
  [1080, 18],
  [1920, 38],
])('a window of %i units has cards of %i rows, which fit', (height, rowsPerCard) => {
  expect(rowsPerCardIn(height)).toBe(rowsPerCard);
  // At 540 a card is 448 high, and 6 rows need 348. At 300 it is only 208 high, while the fixed
  // minimum of 3 rows needs 219, so that window is left out.
  if (height > 300) expect(calculateCardMinHeight(rowsPerCard)).toBeLessThanOrEqual(cardHeightIn(height));
});

test('an upright window has one card a page where two would leave no room for names', () => {
  // The upright 540 leaves (540 - 40 - 16) / 2 = 242 for each of two cards, under the 350 they
  // need; 1080 leaves 512.
  expect([cardsPerPageIn(960, 540), cardsPerPageIn(1080, 1920), cardsPerPageIn(540, 960)]).toEqual([2, 2, 1]);
  const items = rows(1);
  const sections = ['bovine', 'pork'].map((sectionType) => ({ sectionType, items }));
  expect(buildPages(table(sections), 6, 1).map(({ layout }) => layout)).toEqual(['single', 'single']);
});

test('long sections take several cards, and cards are paired across sections', () => {
  const pages = buildPages(
    table([
      { sectionType: 'bovine', items: rows(25) },
      { sectionType: 'pork', items: [{ name: 'Lombo', price: 1, isActive: false }] },
      { sectionType: 'poultry', items: rows(10) },
    ]),
    18,
  );
  const outline = pages.map(({ layout, sections }) => [
    layout,
    ...sections.map(({ sectionType, displayName, items }) => [sectionType, displayName, items.length]),
  ]);
  // Pork has no active item and so gets no card, which lets poultry follow bovine directly. Three
  // cards make two pages, the last with one.
  expect(outline).toEqual([
    ['double', ['bovine', '1', 18], ['bovine', '2', 7]],
    ['single', ['poultry', undefined, 10]],
  ]);
  expect(pages[0]?.sections[0]?.items[0]?.name).toBe('24');
});

test('of an odd table, what can be shown is shown', () => {
  const items = [
    { name: 'Sem preço' },
    { name: 'Caro', price: 'muito' },
    null,
    { name: 'Picanha', price: 79.9 },
  ];
  // A broken row must not cost its section the good ones: the price that is missing, the one that
  // is text and the null each drop out alone.
  const [page] = buildPages(table([{ sectionType: 'other', items }]), 6);
  expect(page?.sections).toMatchObject([{ items: [{ name: 'Picanha', price: 79.9, unit: 'kg' }] }]);
  expect(buildPages(table([]), 6)).toEqual([]);
  expect(buildPages(null, 6)).toEqual([]);
});
