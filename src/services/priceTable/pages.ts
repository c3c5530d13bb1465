import * as v from 'valibot';

import type { PriceTableRecord } from '../http/httpService';
import { activeItems, priceTableBlockSectionSchema, type PriceTableItem } from '../layout/editorLayoutEngine';

export interface CardSection {
  sectionType: string;
  /** The active ones, in their order. */
  items: readonly PriceTableItem[];
  /** The card's number when its section takes several. */
  displayName?: string;
}

/** What is shown at once: one card over the full width, or two side by side. */
export interface PriceTablePageContent {
  sections: readonly CardSection[];
  layout: 'single' | 'double';
}

/** Cuts a table into cards of so many rows, and these into pages. Rows without a price are left out. */
export function buildPages(
  table: PriceTableRecord | null,
  rowsPerCard: number,
  cardsPerPage = 2,
): PriceTablePageContent[] {
  const cards = (table?.sections ?? []).flatMap((section) => {
    const read = v.safeParse(priceTableBlockSectionSchema, section);
    return read.success ? cardsOf(read.output.sectionType, activeItems(read.output), rowsPerCard) : [];
  });
  return Array.from({ length: Math.ceil(cards.length / cardsPerPage) }, (_, page) => {
    const sections = cards.slice(page * cardsPerPage, (page + 1) * cardsPerPage);
    return { sections, layout: sections.length === 1 ? 'single' : 'double' };
  });
}

function cardsOf(sectionType: string, items: readonly PriceTableItem[], rows: number): CardSection[] {
  const count = Math.ceil(items.length / rows);
  return Array.from({ length: count }, (_, card) => ({
    sectionType,
    items: items.slice(card * rows, (card + 1) * rows),
    ...(count > 1 && { displayName: `${card + 1}` }),
  }));
}
